import type { MessageDao } from './MessageDao';
import { MissingMessages } from './MissingMessages';
import type { ChannelKey, MessageRecord } from './records';
import type { SqlHandle } from './SqlHandle';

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

/** Reads pages of a chat, and finds messages that are missing on this phone. */
export class History {
  constructor(
    private readonly db: SqlHandle,
    private readonly messages: MessageDao,
  ) {}

  page(request: HistoryRequest): HistoryPage {
    const { channelId, channelType, orderSeq, isInclusive, direction, size = PAGE_SIZE } = request;
    const isOlder = direction === 'older';
    const comparison = `${isOlder ? '<' : '>'}${isInclusive ? '=' : ''}` as const;
    const page = this.messages.page(request, comparison, orderSeq || Number.MAX_SAFE_INTEGER, size);
    const missingMessages = new MissingMessages(this.db, request);
    const missing = page.length < size ? missingMessages.onShortPage(page) : missingMessages.onFullPage(page);
    return {
      messages: isOlder ? page.reverse() : page,
      missing: missing && { ...missing, channelId, channelType, direction, limit: PAGE_SIZE },
    };
  }
}
