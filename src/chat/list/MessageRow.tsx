import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { type MessageRecord, MessageStatus } from '@/im/client/store/records';
import { SysTextContent, TextContent } from '@/im/contents';
import { ListAvatar } from '@/ui_kit/images/ListAvatar';
import { Bubble } from '../bubbles/Bubble';
import { BubbleMenuHandle } from '../menu/BubbleMenuHandle';
import type { ChatModel } from '../model/ChatModel';
import styles from './MessageRow.module.css';
import { QuoteLine } from './QuoteLine';
import { ScamWarning } from './ScamWarning';
import { SendStatusMark } from './SendStatusMark';

interface MessageRowProps {
  chat: ChatModel;
  clientMsgNo: string;
  /** The message before it is from the other side. */
  isTurn: boolean;
}

/** One message with all that belongs to it. It is drawn anew when that message changes, and for nothing else. */
export const MessageRow = observer(function MessageRow({ chat, clientMsgNo, isTurn }: MessageRowProps) {
  const message = chat.messages.get(clientMsgNo);
  if (!message) return null;
  const { body, extra } = message;
  const isMine = chat.isMine(message);
  const testId = `message_bubble_${clientMsgNo}`;
  if (extra.revoke) {
    return (
      <p className={styles.notice} data-testid={testId}>
        {t(isMine ? 'youRecalledMessage' : 'heRecalledMessage')}
      </p>
    );
  }
  if (body.type === SysTextContent.type) {
    return (
      <p className={styles.notice} data-system data-testid={testId}>
        {body.text}
      </p>
    );
  }
  const sender = chat.senderOf(message);
  const refusal = refusalOf(chat, message);
  return (
    <article className={styles.message} aria-label={sender.name} data-testid={testId}>
      <div className={styles.row} data-mine={isMine} data-turn={isTurn}>
        <ListAvatar size={32} {...sender} />
        <div className={styles.column}>
          <div className={styles.line}>
            {isMine && message.status !== MessageStatus.sent && (
              <SendStatusMark status={message.status} onResend={() => void chat.resend(message)} />
            )}
            <BubbleMenuHandle menu={chat.menu} clientMsgNo={clientMsgNo} label={t('more')}>
              <Bubble chat={chat} message={message} />
            </BubbleMenuHandle>
          </div>
          {body.reply?.messageId && <QuoteLine chat={chat} reply={body.reply} />}
        </div>
      </div>
      {refusal && <p className={styles.refusal}>{refusal}</p>}
      {!isMine && body.type === TextContent.type && chat.isRisky(body.text) && <ScamWarning chat={chat} />}
    </article>
  );
});

/** Why the server didn't deliver it, in its own words for each reason. */
function refusalOf(chat: ChatModel, message: MessageRecord): string | undefined {
  const isMine = chat.isMine(message);
  if (message.status === MessageStatus.againstRules) return t('messageAgainstRules');
  if (isMine && message.status === MessageStatus.refusedByReceiver)
    return t(chat.partner?.person.isBlocking ? 'messageYouBlockedHim' : 'messageRejected');
  if (isMine && message.status === MessageStatus.oneUntilFollowed) return t('messageLimit');
  return undefined;
}
