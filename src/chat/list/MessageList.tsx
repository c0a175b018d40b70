import { observer } from 'mobx-react-lite';
import { type CSSProperties, useRef, useState } from 'react';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { formatChatTime } from '@/app/timeLabels';
import { MessageStatus } from '@/im/client/store/records';
import { w } from '@/ui_kit/layout/units';
import type { ChatModel } from '../model/ChatModel';
import type { MessageBlock } from '../model/MessageBlocks';
import styles from './MessageList.module.css';
import { MessageRow } from './MessageRow';
import { needsTimeDivider } from './needsTimeDivider';
import { RenderedRange } from './RenderedRange';
import { SafetyBanner } from './SafetyBanner';
import { useArrivalAnimation } from './useArrivalAnimation';
import { useListScroll } from './useListScroll';
import { useListTouches } from './useListTouches';

/**
 * The messages of a chat, with the newest one at the bottom. The list scrolls from the bottom up: adding
 * older messages at the top doesn't move the others, and the newest ones stay visible when a keyboard opens.
 *
 * The list is virtualized: it renders only the blocks of messages near the viewport, which `RenderedRange`
 * chooses, and leaves empty space for the others.
 */
export const MessageList = observer(function MessageList({ chat }: { chat: ChatModel }) {
  const { settings } = useServices();
  const [range] = useState(() => new RenderedRange(chat.messages));
  const list = useRef<HTMLDivElement>(null);
  useListScroll(chat, range, list);
  useListTouches(chat, list);
  const { blocks, start } = range;
  const blockBefore = (index: number) => chat.messages.blocks[start + index - 1];
  return (
    <div
      ref={list}
      role="log"
      aria-label={chat.title}
      className={styles.list}
      style={{ '--chat-font': settings.chatFontSize } as CSSProperties}
      data-plain={!chat.kind.hasPartner}
      data-testid="message_list"
    >
      <div className={styles.whole}>
        {chat.safetyTip.isVisible && <SafetyBanner chat={chat} />}
        <div className={styles.scrollArea}>
          <div style={{ height: w(range.minHeight) }} />
          <div className={styles.content}>
            {blocks.map((block, index) => (
              <Block key={block.id} chat={chat} block={block} previous={blockBefore(index)} />
            ))}
            <div className={styles.spaceBelow} style={{ height: w(range.heightBelow) }} />
            <ReadStatus chat={chat} />
          </div>
        </div>
      </div>
    </div>
  );
});

interface BlockProps {
  chat: ChatModel;
  block: MessageBlock;
  previous?: MessageBlock;
}

const Block = observer(function Block({ chat, block, previous }: BlockProps) {
  const { clientMsgNos } = block;
  const lastOfPrevious = previous?.clientMsgNos.at(-1);
  return (
    // Screen readers announce new messages, but not those that appear because the user scrolls.
    <div className={styles.block} data-block aria-live={block.isLive ? undefined : 'off'}>
      {clientMsgNos.map((clientMsgNo, index) => (
        <MessageWithTime
          key={clientMsgNo}
          chat={chat}
          clientMsgNo={clientMsgNo}
          previousNo={clientMsgNos[index - 1] ?? lastOfPrevious}
        />
      ))}
    </div>
  );
});

interface MessageWithTimeProps {
  chat: ChatModel;
  clientMsgNo: string;
  /** The `clientMsgNo` of the message above. */
  previousNo?: string;
}

const MessageWithTime = observer(function MessageWithTime(props: MessageWithTimeProps) {
  const { chat, clientMsgNo, previousNo = '' } = props;
  const message = chat.messages.get(clientMsgNo);
  const previous = chat.messages.get(previousNo);
  if (!message) return null;
  const hasNewSender =
    previous !== undefined && chat.authors.isMine(previous) !== chat.authors.isMine(message);
  return (
    <>
      {needsTimeDivider(chat.kind, message, previous) && <TimeDivider time={message.timestamp * 1000} />}
      <MessageRow chat={chat} clientMsgNo={clientMsgNo} hasNewSender={hasNewSender} />
    </>
  );
});

const TimeDivider = observer(function TimeDivider({ time }: { time: number }) {
  return (
    <time className={styles.time} dateTime={new Date(time).toISOString()}>
      {formatChatTime(time)}
    </time>
  );
});

/**
 * The line below the newest message. If the user sent that message, the line shows whether the partner has
 * read it.
 */
const ReadStatus = observer(function ReadStatus({ chat }: { chat: ChatModel }) {
  const { partner, messages } = chat;
  const { newest } = messages;
  const line = useRef<HTMLParagraphElement>(null);
  useArrivalAnimation(line, newest?.clientMsgNo);
  const wasSentByUser =
    newest?.status === MessageStatus.sent && chat.authors.isMine(newest) && !newest.extra.revoke;
  const isRead = wasSentByUser && newest.extra.readed && !partner?.hidesReadReceipts;
  return (
    <p ref={line} className={styles.read} data-read={isRead} hidden={!partner || !wasSentByUser}>
      {t(isRead ? 'seen' : 'unread')}
    </p>
  );
});
