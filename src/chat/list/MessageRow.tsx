import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { type MessageRecord, MessageStatus } from '@/im/client/store/records';
import { OperationContent, SysTextContent, TextContent } from '@/im/contents';
import { localizeContent } from '@/im/service/localizeContent';
import { refusalText } from '@/im/service/refusalText';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { OperationCard } from '@/ui_kit/cards/OperationCard';
import { ListAvatar } from '@/ui_kit/images/ListAvatar';
import { Bubble } from '../bubbles/Bubble';
import { hasUploadRing } from '../bubbles/UploadRing';
import { BubbleMenuTrigger } from '../menu/BubbleMenuTrigger';
import type { ChatModel } from '../model/ChatModel';
import { soundsLikeScam } from '../model/soundsLikeScam';
import styles from './MessageRow.module.css';
import { rowTestId } from './messageElements';
import { QuoteLine } from './QuoteLine';
import { ScamWarning } from './ScamWarning';
import { SendStatusMark } from './SendStatusMark';

interface MessageRowProps {
  chat: ChatModel;
  clientMsgNo: string;
  /**
   * Whether the previous message is on the other side of the chat. The user's own messages are on the right,
   * all others on the left.
   */
  hasNewSender: boolean;
}

/** A row in the message list. It re-renders only when its own message changes. */
export const MessageRow = observer(function MessageRow({ chat, clientMsgNo, hasNewSender }: MessageRowProps) {
  const message = chat.messages.get(clientMsgNo);
  if (!message) return null;
  const body = localizeContent(message.body);
  const testId = rowTestId(clientMsgNo);
  if (message.extra.revoke) {
    return (
      <p className={styles.notice} data-testid={testId}>
        {t(chat.authors.isMine(message) ? 'youRecalledMessage' : 'heRecalledMessage')}
      </p>
    );
  }
  if (chat.authors.isCollapsed(message)) {
    return (
      <Pressable
        className={styles.collapsed}
        data-testid={testId}
        onClick={() => chat.authors.expand(message)}
      >
        {t('messageYouBlockedHim')}
      </Pressable>
    );
  }
  if (body.type === SysTextContent.type) {
    return (
      <p className={styles.notice} data-system data-testid={testId}>
        {body.text}
      </p>
    );
  }
  if (body.type === OperationContent.type && !chat.kind.hasPartner) {
    return (
      <div className={styles.card} data-testid={testId}>
        <OperationCard {...body} />
      </div>
    );
  }
  return <BubbleRow chat={chat} message={message} hasNewSender={hasNewSender} />;
});

interface BubbleRowProps {
  chat: ChatModel;
  message: MessageRecord;
  hasNewSender: boolean;
}

/** A bubble with the sender's avatar, the quoted message, and notes about the message. */
const BubbleRow = observer(function BubbleRow({ chat, message, hasNewSender }: BubbleRowProps) {
  const { clientMsgNo } = message;
  const body = localizeContent(message.body);
  const isMine = chat.authors.isMine(message);
  const sender = chat.authors.of(message);
  const refusal = refusalOf(chat, message);
  // Only chats with one person show scam warnings. Customer service may mention verification codes, and a
  // group has no partner to report.
  const isScam =
    chat.kind.hasPartner && !isMine && body.type === TextContent.type && soundsLikeScam(body.text);
  return (
    <article className={styles.message} aria-label={sender.name} data-testid={rowTestId(clientMsgNo)}>
      <div className={styles.row} data-mine={isMine} data-new-sender={hasNewSender}>
        <ListAvatar size={32} {...sender} />
        <div className={styles.column}>
          <div className={styles.line}>
            {isMine && needsStatusMark(message) && (
              <SendStatusMark status={message.status} onResend={() => void chat.actions.resend(message)} />
            )}
            <BubbleMenuTrigger menu={chat.menu} clientMsgNo={clientMsgNo} label={t('more')}>
              <Bubble chat={chat} message={message} />
            </BubbleMenuTrigger>
          </div>
          {body.reply && <QuoteLine chat={chat} message={message} quotedId={body.reply.messageId} />}
        </div>
      </div>
      {refusal && <p className={styles.refusal}>{refusal}</p>}
      {isScam && <ScamWarning chat={chat} />}
    </article>
  );
});

const needsStatusMark = (message: MessageRecord) =>
  message.status === MessageStatus.sending ? !hasUploadRing(message) : message.status !== MessageStatus.sent;

/**
 * Explains why the server refused a message. Received messages have an explanation only if they break the
 * rules.
 */
function refusalOf(chat: ChatModel, message: MessageRecord): string | undefined {
  if (!chat.authors.isMine(message) && message.status !== MessageStatus.againstRules) return undefined;
  const reason = refusalText(message, chat.partner?.person);
  return reason && t(reason);
}
