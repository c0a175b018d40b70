/*
 * Draws one row of the conversation list. The conversation is looked up by its key on each render,
 * and the partner's name and picture are worked out from its channel and the people store.
 * Pressing the row down prepares the conversation, and the click that follows opens its channel.
 * Swiping deletes or hides it through the list.
 */
import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { conversationTimeLabel } from '@/app/timeLabels';
import { openChannel } from '@/im/service/openChannel';
import { partnerOf } from '@/im/service/partnerOf';
import { usePeople } from '@/people/People';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { UserAvatar } from '@/ui_kit/images/UserAvatar';
import { SwipeRow } from '@/ui_kit/lists/SwipeRow';
import { CountBadge } from '@/ui_kit/motion/CountBadge';
import { SkeletonBox } from '@/ui_kit/placeholders/SkeletonBox';
import { UserNameText } from '@/ui_kit/users/UserNameText';
import type { MessagesController } from '../MessagesController';
import styles from './ConversationRow.module.css';
import { PreviewLine } from './PreviewLine';

interface ConversationRowProps {
  messages: MessagesController;
  /** The conversation's key in `ConversationList`. */
  id: string;
}

/** Shows the other user or the group, the newest message or the draft, and the number of unread messages. */
export const ConversationRow = observer(function ConversationRow({ messages, id }: ConversationRowProps) {
  const people = usePeople();
  // Whatever `watchPartner` returns becomes the effect's cleanup, so watching ends or restarts
  // when the row unmounts or gets another key. The hook must stay above the early return, because
  // React needs the same hooks on every render.
  useEffect(() => messages.watchPartner(id), [messages, id]);
  const conversation = messages.list.get(id);
  if (!conversation) return null;
  const { channel, unreadCount } = conversation;
  const { nickname, alias, avatar, user } = partnerOf(channel, people);
  // With `||`, an empty alias also falls back to the nickname.
  const name = alias || nickname;
  // The placeholder needs a user whose name may still arrive. Without a user, or with a deleted
  // one, an empty name is shown as it is.
  const isNameLoading = name === '' && user !== undefined && !user.isDeleted;
  // Deleting hands `hasLeft` to the list at once, while hiding starts only after `hasLeft` has
  // resolved.
  return (
    <SwipeRow
      onDelete={(hasLeft) => messages.list.delete(conversation, hasLeft)}
      onHide={(hasLeft) => hasLeft.then(() => messages.list.hide(conversation))}
    >
      <Pressable
        className={styles.row}
        press="row"
        data-pinned={channel.top}
        data-testid={`convo_item_${channel.channelId}`}
        onPointerDown={() => messages.prepare(conversation)}
        onClick={() => void openChannel(conversation)}
      >
        <UserAvatar avatar={avatar} size={48} verifiedBadgeHeight={user?.isVerified ? 12 : undefined} />
        <span className={styles.lines}>
          <span className={styles.line}>
            {isNameLoading ? (
              <SkeletonBox width={64} height={17.5} radius={4} />
            ) : (
              <UserNameText
                className={styles.name}
                name={name}
                vipLevel={user?.vipLevel}
                badgeHeight={14}
                maxWidth={180}
              />
            )}
            <time className={styles.time}>{conversationTimeLabel(conversation.lastMsgTimestamp)}</time>
          </span>
          <span className={styles.line}>
            <PreviewLine conversation={conversation} user={user} />
            {channel.mute && (
              <Icon className={styles.muted} name="assets/images/convo_mute_13.svg" width={13} />
            )}
            {unreadCount > 0 && (
              <CountBadge
                className={styles.badge}
                count={unreadCount}
                duration={500}
                data-muted={channel.mute}
                data-testid="unread"
              />
            )}
          </span>
        </span>
      </Pressable>
    </SwipeRow>
  );
});
