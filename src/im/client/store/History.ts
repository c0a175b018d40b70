import type { MessageDao } from './MessageDao';
import { type ChannelKey, type MessageRecord, ORDER_SEQ_STEP } from './records';
import type { SqlHandle } from './SqlHandle';
import { IN_CHANNEL } from './tables';

export const PAGE_SIZE = 20;

export interface HistoryRequest extends ChannelKey {
  /** The page starts at this position. 0 means the newest message. */
  orderSeq: number;
  /** Whether the page includes the message at `orderSeq`. */
  isInclusive: boolean;
  direction: 'older' | 'newer';
  /** The default is `PAGE_SIZE`. */
  size?: number;
}

/** A range of messages to load from the server. `start` and `end` are sequence numbers (`messageSeq`). */
export interface MessageRange extends ChannelKey {
  /** The first message. 0 means the newest one. */
  start: number;
  /** The range ends before this message. 0 means that the range has no end. */
  end: number;
  limit: number;
  direction: 'older' | 'newer';
}

export interface HistoryPage {
  /** Oldest first. */
  messages: MessageRecord[];
  /** The messages that must be loaded from the server to complete the page. */
  missing?: MessageRange;
}

const FROM_CHANNEL = `FROM message WHERE ${IN_CHANNEL}`;

/**
 * Reads pages of a chat, and finds messages that are missing on this phone. The server numbers the messages
 * of a channel consecutively (`messageSeq`), and deleted messages stay in the database. So if a number isn't
 * stored, its message must be loaded from the server. For example, if the page contains the messages 36, 33 and
 * 30, the messages from 35 down to 31 are loaded.
 */
export class History {
  constructor(
    private readonly db: SqlHandle,
    private readonly messages: MessageDao,
  ) {}

  page(request: HistoryRequest): HistoryPage {
    const { orderSeq, isInclusive, size = PAGE_SIZE } = request;
    const isOlder = request.direction === 'older';
    const comparison = `${isOlder ? '<' : '>'}${isInclusive ? '=' : ''}` as const;
    const page = this.messages.page(request, comparison, orderSeq || Number.MAX_SAFE_INTEGER, size);
    const seqs = [this.seqBefore(request), ...page.map((message) => message.messageSeq)].filter(Boolean);
    const missing =
      page.length < size ? this.findRest(request, seqs) : this.findGaps(request, seqs, page.at(-1)!);
    return { messages: isOlder ? page.reverse() : page, missing };
  }

  /**
   * Returns the range that contains all gaps of a full page. `seqs` are the sequence numbers on the page and
   * the one just before it. `end` is the page's last message.
   */
  private findGaps(
    request: HistoryRequest,
    seqs: readonly number[],
    end: MessageRecord,
  ): MessageRange | undefined {
    const [first] = seqs;
    if (first === undefined) return undefined;
    // If the page ends with an unsent message, which has no sequence number, there may be a gap before the next
    // message that has one.
    const next = end.messageSeq || this.nearestSeq(end.orderSeq, request);
    // If there is no such message, `next` is 0. Older messages can be missing down to the start of the chat,
    // so 0 is the right end. Newer messages are searched for gaps only up to the newest message on the page.
    const last = next === 0 && request.direction === 'newer' ? seqs.at(-1)! : next;
    const start = this.firstMissingSeq(request, first, last);
    if (start === undefined) return undefined;
    const lastMissing = this.firstMissingSeq(request, last, first)!;
    return rangeOf(request, start, lastMissing + stepOf(request.direction));
  }

  /**
   * Returns the range from the first gap to the end of the chat, because the phone doesn't have enough messages
   * to fill the page. `seqs` are the sequence numbers on the page and the one just before it.
   */
  private findRest(request: HistoryRequest, seqs: readonly number[]): MessageRange | undefined {
    const last = this.furthestSeqBeyond(seqs.at(-1), request) || seqs.at(-1);
    if (last === undefined) return rangeOf(request, 0, 0);
    const gap = this.firstMissingSeq(request, seqs[0] ?? last, last);
    const isWholeChatStored = gap === undefined && request.direction === 'older' && last === 1;
    return isWholeChatStored ? undefined : rangeOf(request, gap ?? last + stepOf(request.direction), 0);
  }

  /**
   * Returns the sequence number that comes just before the page when the user scrolls in the page's
   * direction, or 0 if there is none.
   */
  private seqBefore(request: HistoryRequest): number {
    const { orderSeq, isInclusive, direction } = request;
    const isNewestPage = orderSeq === 0;
    if (isNewestPage) return 0;
    const step = stepOf(direction);
    const startsAtNumber = orderSeq % ORDER_SEQ_STEP === 0;
    if (startsAtNumber) {
      const start = orderSeq / ORDER_SEQ_STEP;
      return isInclusive ? start - step : start;
    }
    // The page starts at an unsent message, which has no sequence number. Use the nearest message that has
    // one.
    const nearest = this.nearestSeq(orderSeq, request);
    return nearest === 0 ? 0 : nearest - step;
  }

  /**
   * Returns the first stored sequence number after `orderSeq` in the page's direction, or 0 if there is none.
   */
  private nearestSeq(orderSeq: number, { channelId, channelType, direction }: HistoryRequest): number {
    const [comparison, order] = direction === 'older' ? ['<', 'DESC'] : ['>', 'ASC'];
    return this.db.queryNumber(
      `SELECT message_seq ${FROM_CHANNEL} AND order_seq ${comparison} ? AND message_seq > 0
        ORDER BY message_seq ${order} LIMIT 1`,
      [channelId, channelType, orderSeq],
    );
  }

  /**
   * Returns the last stored sequence number after `number` in the page's direction, or 0 if there is none.
   * Deleted messages count, too.
   */
  private furthestSeqBeyond(
    number: number | undefined,
    { channelId, channelType, direction }: HistoryRequest,
  ): number {
    if (direction === 'older') {
      const oldest = `SELECT min(message_seq) ${FROM_CHANNEL} AND message_seq > 0 AND message_seq < ?`;
      return this.db.queryNumber(oldest, [channelId, channelType, number ?? Infinity]);
    }
    const newest = `SELECT max(message_seq) ${FROM_CHANNEL} AND message_seq > ?`;
    return this.db.queryNumber(newest, [channelId, channelType, number ?? 0]);
  }

  /** Returns the first sequence number between `from` and `to` that isn't stored. */
  private firstMissingSeq(
    { channelId, channelType }: ChannelKey,
    from: number,
    to: number,
  ): number | undefined {
    const step = Math.sign(to - from);
    if (Math.abs(to - from) <= 1) return undefined;
    // Until the first gap, the difference between the sequence number and the row number is constant.
    const sql = `SELECT count(*) FROM (
        SELECT message_seq - ${step} * row_number() OVER (ORDER BY message_seq ${step > 0 ? 'ASC' : 'DESC'}) AS origin
        ${FROM_CHANNEL} AND message_seq > ? AND message_seq < ? GROUP BY message_seq
      ) WHERE origin = ?`;
    const [low, high] = [Math.min(from, to), Math.max(from, to)];
    const storedCount = this.db.queryNumber(sql, [channelId, channelType, low, high, from]);
    const next = from + step * (storedCount + 1);
    return next === to ? undefined : next;
  }
}

const stepOf = (direction: HistoryRequest['direction']) => (direction === 'older' ? -1 : 1);

const rangeOf = (
  { channelId, channelType, direction }: HistoryRequest,
  start: number,
  end: number,
): MessageRange => ({ channelId, channelType, direction, start, end, limit: PAGE_SIZE });
