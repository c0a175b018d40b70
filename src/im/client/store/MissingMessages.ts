import type { HistoryRequest, MessageRange } from './History';
import { type MessageRecord, ORDER_SEQ_STEP } from './records';
import type { SqlHandle } from './SqlHandle';
import { IN_CHANNEL } from './tables';

type MissingRange = Pick<MessageRange, 'start' | 'end'>;

const FROM_CHANNEL = `FROM message WHERE ${IN_CHANNEL}`;

/**
 * Finds the messages of a page that are missing on this phone. The server numbers the messages of a channel
 * consecutively (`messageSeq`), and deleted messages stay in the database. So if a number isn't stored, its
 * message must be loaded from the server. For example, if the page contains the messages 36, 33 and 30, the
 * messages from 35 down to 31 are loaded.
 *
 * "First", "next" and "last" refer to the direction in which the user scrolls, and pages are sorted in this
 * direction. If the direction is `older`, the number after 36 is 35. Unsent messages have no number.
 */
export class MissingMessages {
  private readonly channel: [id: string, type: number];
  private readonly isOlder: boolean;
  /** The difference between a number and the next one. */
  private readonly step: number;

  constructor(
    private readonly db: SqlHandle,
    private readonly request: HistoryRequest,
  ) {
    this.channel = [request.channelId, request.channelType];
    this.isOlder = request.direction === 'older';
    this.step = this.isOlder ? -1 : 1;
  }

  /** Returns the range that contains all gaps of a full page. */
  onFullPage(page: readonly MessageRecord[]): MissingRange | undefined {
    const first = this.numberBeforePage() ?? numbersOf(page)[0];
    if (first === undefined) return undefined;
    const last = this.numberAtEnd(page) ?? first;
    const start = this.firstMissing(first, last);
    if (start === undefined) return undefined;
    const lastMissing = this.firstMissing(last, first)!;
    return { start, end: lastMissing + this.step };
  }

  /**
   * Returns the range from the first gap to the end of the chat, because the phone doesn't have enough messages
   * to fill the page.
   */
  onShortPage(page: readonly MessageRecord[]): MissingRange | undefined {
    const first = this.numberBeforePage() ?? numbersOf(page)[0] ?? this.lastStored();
    if (first === undefined) return { start: 0, end: 0 };
    // The oldest message has the number 1. There is no newest number, because the server may always have newer
    // messages.
    const start = this.firstMissing(first, this.isOlder ? 0 : Infinity);
    return start === undefined ? undefined : { start, end: 0 };
  }

  /** Returns the number just before the page. Undefined if the page starts with the newest message. */
  private numberBeforePage(): number | undefined {
    const { orderSeq, isInclusive } = this.request;
    if (orderSeq === 0) return undefined;
    const isNumbered = orderSeq % ORDER_SEQ_STEP === 0;
    if (isNumbered) {
      const start = orderSeq / ORDER_SEQ_STEP;
      return isInclusive ? start - this.step : start;
    }
    const next = this.nextStored(orderSeq);
    return next === undefined ? undefined : next - this.step;
  }

  /** Returns the number up to which a full page must have no gaps. */
  private numberAtEnd(page: readonly MessageRecord[]): number | undefined {
    const { messageSeq, orderSeq } = page.at(-1)!;
    if (messageSeq > 0) return messageSeq;
    // The page ends with an unsent message. There may be a gap before the next message that has a number.
    const next = this.nextStored(orderSeq);
    if (next !== undefined) return next;
    // Without such a message, all older ones down to number 1 may be missing.
    return this.isOlder ? 0 : numbersOf(page).at(-1);
  }

  /** Returns the first stored number after a position in the chat. */
  private nextStored(orderSeq: number): number | undefined {
    const [comparison, order] = this.isOlder ? ['<', 'DESC'] : ['>', 'ASC'];
    const sql = `SELECT message_seq ${FROM_CHANNEL} AND order_seq ${comparison} ? AND message_seq > 0
      ORDER BY message_seq ${order} LIMIT 1`;
    return this.db.queryNumber(sql, [...this.channel, orderSeq]) || undefined;
  }

  /** Returns the last stored number of the chat, even if its message is deleted. */
  private lastStored(): number | undefined {
    const sql = `SELECT ${this.isOlder ? 'min' : 'max'}(message_seq) ${FROM_CHANNEL} AND message_seq > 0`;
    return this.db.queryNumber(sql, this.channel) || undefined;
  }

  /** Returns the first number after `from` that isn't stored, or undefined if there is none before `to`. */
  private firstMissing(from: number, to: number): number | undefined {
    const step = Math.sign(to - from);
    // Until the first gap, the difference between the sequence number and the row number is constant.
    const sql = `SELECT count(*) FROM (
        SELECT message_seq - ${step} * row_number() OVER (ORDER BY message_seq ${step > 0 ? 'ASC' : 'DESC'}) AS origin
        ${FROM_CHANNEL} AND message_seq > ? AND message_seq < ? GROUP BY message_seq
      ) WHERE origin = ?`;
    const storedCount = this.db.queryNumber(sql, [
      ...this.channel,
      Math.min(from, to),
      Math.max(from, to),
      from,
    ]);
    const missing = from + step * (storedCount + 1);
    return missing === to ? undefined : missing;
  }
}

const numbersOf = (page: readonly MessageRecord[]) =>
  page.map((message) => message.messageSeq).filter((number) => number > 0);
