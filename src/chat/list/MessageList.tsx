import { observer } from 'mobx-react-lite';
import { type CSSProperties, memo, useRef, useState } from 'react';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { formatChatTime } from '@/app/timeLabels';
import { MessageStatus } from '@/im/client/store/records';
import { w } from '@/ui_kit/layout/units';
import type { MessageBlock } from '../model/ChatMessages';
import type { ChatModel } from '../model/ChatModel';
import styles from './MessageList.module.css';
import { MessageRow } from './MessageRow';
import { SafetyBanner } from './SafetyBanner';
import { showsTime } from './showsTime';
import { useArrivalAnimation } from './useArrivalAnimation';
import { useListScroll } from './useListScroll';
import { useListTouches } from './useListTouches';
import { VirtualWindow } from './VirtualWindow';

/**
 * A chat's messages, the newest at the bottom. The list scrolls from its newest end: older messages come above
 * without moving anything, and a keyboard takes its room from the oldest in sight.
 */
export const MessageList = observer(function MessageList({ chat }: { chat: ChatModel }) {
  const { settings } = useServices();
  const [drawn] = useState(() => new VirtualWindow(chat.messages));
  const list = useRef<HTMLDivElement>(null);
  useListScroll(chat, drawn, list);
  useListTouches(chat, list);
  const { blocks, start } = drawn;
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
        {chat.showsSafetyTip && <SafetyBanner chat={chat} />}
        <div className={styles.room}>
          <div style={{ height: w(drawn.room) }} />
          <div className={styles.content}>
            {blocks.map((block, index) => (
              <Block
                key={block.id}
                chat={chat}
                block={block}
                before={chat.messages.blocks[start + index - 1]}
              />
            ))}
            <div className={styles.newer} style={{ height: w(drawn.below) }} />
            <NewestEnd chat={chat} />
          </div>
        </div>
      </div>
    </div>
  );
});

interface BlockProps {
  chat: ChatModel;
  block: MessageBlock;
  before?: MessageBlock;
}

const Block = observer(function Block({ chat, block, before }: BlockProps) {
  const { clientMsgNos } = block;
  const last = before?.clientMsgNos.at(-1);
  return (
    // Only what is new is read aloud by itself, not what comes back by scrolling.
    <div className={styles.block} data-block aria-live={block.isNews ? undefined : 'off'}>
      {clientMsgNos.map((clientMsgNo, index) => (
        <Item
          key={clientMsgNo}
          chat={chat}
          clientMsgNo={clientMsgNo}
          before={clientMsgNos[index - 1] ?? last}
        />
      ))}
    </div>
  );
});

interface ItemProps {
  chat: ChatModel;
  clientMsgNo: string;
  before?: string;
}

const Item = memo(function Item({ chat, clientMsgNo, before }: ItemProps) {
  const message = chat.messages.peek(clientMsgNo);
  const earlier = before === undefined ? undefined : chat.messages.peek(before);
  const isTurn = earlier !== undefined && chat.authors.isMine(earlier) !== chat.authors.isMine(message);
  return (
    <>
      {showsTime(chat.kind, message, earlier) && <TimeDivider time={message.timestamp * 1000} />}
      <MessageRow chat={chat} clientMsgNo={clientMsgNo} isTurn={isTurn} />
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

/** Whether the other one has read the user's last word. */
const NewestEnd = observer(function NewestEnd({ chat }: { chat: ChatModel }) {
  const { partner, messages } = chat;
  const { newest } = messages;
  const end = useRef<HTMLParagraphElement>(null);
  useArrivalAnimation(end, newest?.clientMsgNo);
  const isTold =
    partner && newest?.status === MessageStatus.sent && chat.authors.isMine(newest) && !newest.extra.revoke;
  const isRead = isTold && newest.extra.readed && !partner.hidesReadReceipts;
  return (
    <p ref={end} className={styles.read} data-read={isRead} hidden={!isTold}>
      {t(isRead ? 'seen' : 'unread')}
    </p>
  );
});
