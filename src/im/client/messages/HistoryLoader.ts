import { errorType } from '../connection/logFailure';
import { type HistoryPage, type HistoryRequest, type MessageRange, PAGE_SIZE } from '../store/History';
import { type ChannelKey, ChannelType, type MessageRecord, orderSeqOf } from '../store/records';
import type { ManagerContext } from './ManagerContext';

const MAX_REQUESTS_PER_PAGE = 5;

export interface MessagePage {
  /** Oldest first. */
  messages: MessageRecord[];
  /** False when the chat has no more messages in this direction. */
  hasMore: boolean;
  /** False if some of the page's messages are missing, because the server couldn't be reached. */
  isComplete: boolean;
}

/** Whether the page is empty only because the server couldn't be reached. */
export const hasPageFailed = ({ messages, hasMore }: MessagePage) => hasMore && messages.length === 0;

export type PageStart = Partial<Pick<HistoryRequest, 'orderSeq' | 'isInclusive' | 'direction' | 'size'>>;

/** Reads pages of a chat's history, and fetches the messages that are missing on this phone. */
export class HistoryLoader {
  /** Increases whenever the user clears a chat, to detect replies that were requested earlier. */
  private clearings = 0;

  constructor(private readonly context: ManagerContext) {}

  /** See `MessageManager.syncChannelMessages`. */
  async load(
    { channelId, channelType = ChannelType.person }: Pick<ChannelKey, 'channelId'> & Partial<ChannelKey>,
    from: PageStart = {},
    showStored?: (messages: readonly MessageRecord[]) => void,
  ): Promise<MessagePage> {
    const newestPage = { orderSeq: 0, isInclusive: false, direction: 'older' } as const;
    const request: HistoryRequest = { channelId, channelType, ...newestPage, ...from };
    const stored = await this.readStored(request);
    if (stored.missing) showStored?.(messagesBefore(stored.missing, stored.messages));
    const { messages, missing } = await this.fetchMissing(request, stored);
    if (missing) {
      const isComplete = messagesBefore(missing, messages).length === messages.length;
      return { messages, hasMore: true, isComplete };
    }
    return { messages, hasMore: messages.length === (from.size ?? PAGE_SIZE), isComplete: true };
  }

  /**
   * Call this before a chat is cleared. Replies to running requests may still contain its messages, so these
   * requests are repeated.
   */
  repeatRequests(): void {
    this.clearings++;
  }

  private async readStored(request: HistoryRequest): Promise<HistoryPage> {
    return (await this.context.database.call('getHistoryPage', request)) ?? { messages: [] };
  }

  /** Fetches the page's missing messages. If a request fails, the page stays incomplete. */
  private async fetchMissing(request: HistoryRequest, stored: HistoryPage): Promise<HistoryPage> {
    let page = stored;
    for (let requests = 0; page.missing && requests < MAX_REQUESTS_PER_PAGE; requests++) {
      const { limit } = page.missing;
      const fetchedCount = await this.fetch(page.missing);
      // Read the page again even after a failure: the user may have deleted messages during the request.
      page = await this.readStored(request);
      if (fetchedCount === undefined) return page;
      const hasServerMore = fetchedCount >= limit;
      if (!hasServerMore) return { messages: page.messages };
    }
    return page;
  }

  /** Fetches and stores messages. Returns the number of fetched messages, or undefined after a failure. */
  private async fetch(range: MessageRange): Promise<number | undefined> {
    const { api, database, events, ports } = this.context;
    const { clearings } = this;
    const store = database.currentDb;
    try {
      const reply = await api.syncChannelMessages(range);
      // If the user has switched accounts during the request, the open database belongs to the next account.
      if (database.currentDb !== store) return undefined;
      if (clearings !== this.clearings) return this.fetch(range);
      if (!reply) return undefined;
      const accepted = await database.call('saveHistory', reply);
      for (const message of accepted ?? []) events.notifyAccepted(message);
      return reply.length;
    } catch (error) {
      ports.log.error(`Channel sync failed: ${errorType(error)}`);
      return undefined;
    }
  }
}

/** Returns the messages that come before the missing range when the user scrolls in `direction`. */
function messagesBefore({ start, direction }: MessageRange, messages: readonly MessageRecord[]) {
  const gap = orderSeqOf(start);
  return messages.filter(({ orderSeq }) => (direction === 'older' ? orderSeq > gap : orderSeq < gap));
}
