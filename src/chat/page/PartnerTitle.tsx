/*
 * Draws the heading of a chat with one person: the name, a mute icon if the channel is muted, and
 * the distance if there is one. As an observer it redraws when the partner or channel data it
 * reads changes.
 */
import { observer } from 'mobx-react-lite';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { openUserPage } from '@/ui_kit/users/openUserPage';
import { UserNameText } from '@/ui_kit/users/UserNameText';
import type { PersonChat } from '../model/ChatModel';
import styles from './PartnerTitle.module.css';

/** The partner's name and distance. A tap opens the partner's profile. */
export const PartnerTitle = observer(function PartnerTitle({ chat }: { chat: PersonChat }) {
  const { person, hasActiveAccount } = chat.partner;
  // A `userId` of 0 disables the tap, as an inactive account does, so `openUserPage` isn't called
  // with 0 from here.
  const { userId, distance, vipLevel } = person;
  const open = () => void openUserPage({ userId, distance });
  return (
    <Pressable
      className={styles.title}
      press="none"
      disabled={!hasActiveAccount || userId === 0}
      onClick={open}
    >
      <span className={styles.line}>
        <UserNameText
          className={styles.name}
          name={chat.title}
          vipLevel={vipLevel}
          badgeHeight={14}
          maxWidth={200}
        />
        {chat.channel?.mute && (
          <Icon name="assets/images/convo_mute_13.svg" width={14} color="var(--faint)" />
        )}
      </span>
      {distance && <span className={styles.distance}>{distance}</span>}
    </Pressable>
  );
});
