import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { type MessageRecord, MessageStatus } from '@/im/client/store/records';
import { OperationContent, SysTextContent, TextContent } from '@/im/contents';
import { inReadersLanguage } from '@/im/service/inReadersLanguage';
import { refusalText } from '@/im/service/refusals';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { OperationCard } from '@/ui_kit/cards/OperationCard';
import { ListAvatar } from '@/ui_kit/images/ListAvatar';
import { Bubble } from '../bubbles/Bubble';
import { hasUploadRing } from '../bubbles/UploadRing';
import { BubbleMenuHandle } from '../menu/BubbleMenuHandle';
import type { ChatModel } from '../model/ChatModel';
import { isRisky } from '../model/isRisky';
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
  const { extra } = message;
  const body = inReadersLanguage(message.body);
  const isMine = chat.authors.isMine(message);
  const testId = `message_bubble_${clientMsgNo}`;
  if (extra.revoke) {
    return (
      <p className={styles.notice} data-testid={testId}>
        {t(isMine ? 'youRecalledMessage' : 'heRecalledMessage')}
      </p>
    );
  }
  if (chat.authors.isFolded(message)) {
    return (
      <Pressable className={styles.folded} data-testid={testId} onClick={() => chat.authors.unfold(message)}>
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
      <div className={styles.alone} data-testid={testId}>
        <OperationCard {...body} />
      </div>
    );
  }
  const sender = chat.authors.of(message);
  const refusal = refusalOf(chat, message);
  // The house itself speaks of codes, and in a group there is nobody to report.
  const isFromPartner = chat.kind.hasPartner && !isMine;
  return (
    <article className={styles.message} aria-label={sender.name} data-testid={testId}>
      <div className={styles.row} data-mine={isMine} data-turn={isTurn}>
        <ListAvatar size={32} {...sender} />
        <div className={styles.column}>
          <div className={styles.line}>
            {isMine && showsMark(message) && (
              <SendStatusMark status={message.status} onResend={() => void chat.actions.resend(message)} />
            )}
            <BubbleMenuHandle menu={chat.menu} clientMsgNo={clientMsgNo} label={t('more')}>
              <Bubble chat={chat} message={message} />
            </BubbleMenuHandle>
          </div>
          {body.reply && <QuoteLine chat={chat} message={message} />}
        </div>
      </div>
      {refusal && <p className={styles.refusal}>{refusal}</p>}
      {isFromPartner && body.type === TextContent.type && isRisky(body.text) && <ScamWarning chat={chat} />}
    </article>
  );
});

const showsMark = (message: MessageRecord) =>
  message.status === MessageStatus.sending ? !hasUploadRing(message) : message.status !== MessageStatus.sent;

/** Of the other side's messages only those that break the rules arrive like this. */
function refusalOf(chat: ChatModel, message: MessageRecord): string | undefined {
  if (!chat.authors.isMine(message) && message.status !== MessageStatus.againstRules) return undefined;
  const reason = refusalText(message, chat.partner?.person);
  return reason && t(reason);
}
