/*
 * Draws one chat hit as a row with the partner's avatar, name and an excerpt around the keyword.
 */
import { observer } from 'mobx-react-lite';
import { texts } from '@/app/texts/texts';
import type { MessageSearchHit } from '@/im/client/store/records';
import { pickSearchResultText } from '@/im/contents';
import { openChannel } from '@/im/service/openChannel';
import { partnerOf } from '@/im/service/partnerOf';
import { usePeople } from '@/people/People';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { UserAvatar } from '@/ui_kit/images/UserAvatar';
import { KeywordHighlightText } from '@/ui_kit/richtext/KeywordHighlightText';
import { excerptOf } from './excerptOf';
import styles from './Found.module.css';

interface FoundChatProps {
  hit: MessageSearchHit;
  /**
   * The keyword that produced the hit. The search field may already contain a newer one.
   */
  keyword: string;
}

/**
 * A chat with messages that contain the keyword, or a group whose name contains it. A tap opens the chat at
 * the newest matching message.
 */
export const FoundChat = observer(function FoundChat({ hit, keyword }: FoundChatProps) {
  // Without a `searchableWord` the row has no excerpt, and without a `clientMsgNo` the chat opens
  // with no target message.
  const { channel, searchableWord, clientMsgNo } = hit;
  // `createChatSearch` doesn't wait for names to load, so a row can be drawn before they arrive.
  // Nickname 小山 with alias 山 is shown as "小山(山)".
  const { nickname, alias, avatar } = partnerOf(channel, usePeople());
  return (
    <Pressable
      className={styles.row}
      press="row"
      onClick={() => void openChannel(channel, clientMsgNo || undefined)}
      data-testid="found_chat"
    >
      <UserAvatar avatar={avatar} size={48} />
      <span className={styles.words}>
        <bdi className={styles.name}>{alias ? `${nickname}(${alias})` : nickname}</bdi>
        {searchableWord && (
          <KeywordHighlightText
            className={styles.line}
            text={excerptOf(pickSearchResultText(searchableWord, keyword, texts.language), keyword)}
            keyword={keyword}
          />
        )}
      </span>
    </Pressable>
  );
});
