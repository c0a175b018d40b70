import type { MessageDao } from './MessageDao';
import type { ChannelKey, MessageRecord } from './records';
import { IN_CHANNEL } from './tables';

export const PAGE_SIZE = 20;

export interface HistoryRequest extends ChannelKey {
  /** The page begins here. 0 means at the newest message. */
  orderSeq: number;
  /** Whether the message at `orderSeq` belongs to the page. */
  contain: boolean;
  direction: 'older' | 'newer';
  /** By default 20. */
  size?: number;
}

/** Messages that only the server has, in the numbers that it gave them. */
export interface MessageRange extends ChannelKey {
  /** The first one wanted; 0 means the newest. */
  start: number;
  /** Where to stop, itself left out; 0 means nowhere. */
  end: number;
  limit: number;
  direction: 'older' | 'newer';
}

export interface HistoryPage {
  /** Oldest first. */
  messages: MessageRecord[];
  /** What has to come from the server before the page is whole. */
  missing?: MessageRange;
}

const FROM_CHANNEL = `FROM message WHERE ${IN_CHANNEL}`;

/**
 * Pages of a chat. The server numbers a channel's messages without gaps, so a number that isn't stored here,
 * not even hidden, is a message still to be fetched.
 */
export class History {
  constructor(private readonly messages: MessageDao) {}

  page(request: HistoryRequest): HistoryPage {
    const { orderSeq, contain, size = PAGE_SIZE } = request;
    const isOlder = request.direction === 'older';
    const comparison = `${isOlder ? '<' : '>'}${contain ? '=' : ''}` as const;
    const page = this.messages.page(request, comparison, orderSeq || Number.MAX_SAFE_INTEGER, size);
    const missing = this.missing(request, page);
    return { messages: isOlder ? page.reverse() : page, missing };
  }

  private missing(request: HistoryRequest, page: readonly MessageRecord[]): MessageRange | undefined {
    const { channelId, channelType, direction, size = PAGE_SIZE } = request;
    const step = direction === 'older' ? -1 : 1;
    const isShort = page.length < size;
    const known = this.knownNumbers(request, page, isShort);
    const gaps = known.slice(1).flatMap((end, index) => {
      const start = this.firstMissing(request, known[index]!, end);
      return start === undefined ? [] : [{ start, end }];
    });
    const last = known.at(-1);
    const isComplete = gaps.length === 0 && (!isShort || (step < 0 && last === 1));
    if (isComplete) return undefined;
    return {
      channelId,
      channelType,
      direction,
      start: gaps[0]?.start ?? (last === undefined ? 0 : last + step),
      end: isShort ? 0 : gaps.at(-1)!.end,
      limit: PAGE_SIZE,
    };
  }

  /** From where the page begins to where the page ends or, if it isn't full, the store. */
  private knownNumbers(request: HistoryRequest, page: readonly MessageRecord[], isShort: boolean): number[] {
    const numbers = [this.numberBefore(request), ...page.map((message) => message.messageSeq)].filter(
      Boolean,
    );
    const last = numbers.at(-1);
    if (isShort) {
      const furthest = this.furthestBeyond(last, request);
      return furthest ? [...numbers, furthest] : numbers;
    }
    const end = page.at(-1)!;
    if (last === undefined || end.messageSeq > 0) return numbers;
    // An unsent message stands where it was written, whatever is missing before it.
    const next = this.nearest(end.orderSeq, request);
    return next > 0 || request.direction === 'older' ? [...numbers, next] : numbers;
  }

  /** The number next to the page's first one, on the side from which it is read. */
  private numberBefore(request: HistoryRequest): number {
    const { orderSeq, contain, direction } = request;
    const step = direction === 'older' ? -1 : 1;
    if (orderSeq % 1000 === 0) return orderSeq / 1000 - (contain && orderSeq > 0 ? step : 0);
    // An unsent message has no number: the page begins with the nearest one that has.
    const nearest = this.nearest(orderSeq, request);
    return nearest && nearest - step;
  }

  /** The number stored next to a place in the chat; 0 when none is. */
  private nearest(orderSeq: number, { channelId, channelType, direction }: HistoryRequest): number {
    const [comparison, order] = direction === 'older' ? ['<', 'DESC'] : ['>', 'ASC'];
    return this.messages.number(
      `SELECT message_seq ${FROM_CHANNEL} AND order_seq ${comparison} ? AND message_seq > 0
        ORDER BY message_seq ${order} LIMIT 1`,
      [channelId, channelType, orderSeq],
    );
  }

  /** The oldest or newest number stored beyond this one; hidden messages have one, too. */
  private furthestBeyond(number: number | undefined, { channelId, channelType, direction }: HistoryRequest) {
    const [sql, bound] =
      direction === 'older'
        ? [
            `SELECT min(message_seq) ${FROM_CHANNEL} AND message_seq > 0 AND message_seq < ?`,
            number ?? Infinity,
          ]
        : [`SELECT max(message_seq) ${FROM_CHANNEL} AND message_seq > ?`, number ?? 0];
    return this.messages.number(sql, [channelId, channelType, bound]);
  }

  /** The first number on the way from one to the other that isn't stored. */
  private firstMissing({ channelId, channelType }: ChannelKey, from: number, to: number): number | undefined {
    const step = Math.sign(to - from);
    if (Math.abs(to - from) <= 1) return undefined;
    // As long as none is missing, each number is as far from the first one as its place in the row says.
    const sql = `SELECT count(*) FROM (
        SELECT message_seq - ${step} * row_number() OVER (ORDER BY message_seq ${step > 0 ? 'ASC' : 'DESC'}) AS origin
        ${FROM_CHANNEL} AND message_seq > ? AND message_seq < ? GROUP BY message_seq
      ) WHERE origin = ?`;
    const [low, high] = [Math.min(from, to), Math.max(from, to)];
    const next = from + step * (this.messages.number(sql, [channelId, channelType, low, high, from]) + 1);
    return next === to ? undefined : next;
  }
}
