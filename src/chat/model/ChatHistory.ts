import { makeAutoObservable, runInAction } from 'mobx';
import { retryOnReconnect } from '@/api/client/retryOnReconnect';
import { SingleFlight } from '@/app/SingleFlight';
import { hasPageFailed } from '@/im/client/messages/HistoryLoader';
import type { MessageRecord } from '@/im/client/store/records';
import type { ChatContext } from './ChatContext';
import type { ChatMessages } from './ChatMessages';
import { HistoryGaps } from './HistoryGaps';

const RETRY_DELAY_MS = 3000;

/** Limits the search for an older message, such as a quoted one. */
const MAX_SEARCH_PAGES = 500;
const SEARCH_PAGE_SIZE = 200;

/** Loads the messages of a chat page by page, from the newest to the oldest. */
export class ChatHistory {
  /** Whether the oldest message of the chat is loaded. */
  hasLoadedAll = false;
  private readonly loading = new SingleFlight((size?: number) => this.loadPage(size));
  private readonly gaps: HistoryGaps;

  constructor(
    private readonly context: ChatContext,
    private readonly messages: ChatMessages,
  ) {
    this.gaps = new HistoryGaps(context, messages);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** Loads the next older page. While a page is loading, further calls wait for that one. */
  loadMore(size?: number): Promise<void> {
    if (this.hasLoadedAll || this.context.signal.aborted) return Promise.resolve();
    return this.loading.run(size);
  }

  /**
   * Loads older pages until `find` returns a message. Resolves to undefined if the message no longer exists.
   */
  async loadUntilFound(find: () => MessageRecord | undefined): Promise<MessageRecord | undefined> {
    for (let pages = 0; pages < MAX_SEARCH_PAGES; pages++) {
      if (find() || this.hasLoadedAll || this.context.signal.aborted) break;
      await this.loadMore(SEARCH_PAGE_SIZE);
    }
    return find();
  }

  /** Adds new messages, and loads any earlier messages that the phone has missed. */
  addNew(messages: readonly MessageRecord[]): void {
    // Messages that the server hasn't accepted yet have no number.
    const isNumbered = ({ messageSeq }: MessageRecord) => messageSeq > 0;
    const previous = this.messages.findLast(isNumbered);
    const next = messages.find(isNumbered);
    this.messages.addNew(messages);
    if (previous && next && next.messageSeq > previous.messageSeq + 1) this.gaps.fill(previous, next);
  }

  /** Reloads the chat after its history was cleared. */
  async clear(): Promise<void> {
    this.messages.clear();
    // Wait until no request is running, because a running request may still add messages that were cleared.
    while (this.loading.isRunning) await this.loading.run();
    this.messages.clear();
    runInAction(() => {
      this.hasLoadedAll = false;
    });
    await this.loadMore();
  }

  private async loadPage(size?: number): Promise<void> {
    const { im, channel } = this.context;
    if (!(await im.untilStoreOpen())) return;
    const messageAfterPage = this.messages.oldest;
    // An `orderSeq` of 0 requests the newest page.
    const from = { orderSeq: messageAfterPage?.orderSeq ?? 0, size };
    const page = await im.messages.syncChannelMessages(channel, from, this.messages.addHistory);
    if (hasPageFailed(page)) return this.retryLater();

    // Some messages of the page may already be shown, because the phone had stored them.
    const oldestShown = this.messages.oldest;
    this.messages.addHistory(page.messages);
    runInAction(() => {
      this.hasLoadedAll = !page.hasMore;
    });
    const [first] = page.messages;
    if (first && !page.isComplete) this.gaps.fill(first, messageAfterPage ?? page.messages.at(-1)!);
    // A message that arrived while the newest page was loading can be older than the whole page.
    if (first && oldestShown) this.gaps.fill(oldestShown, first);
    // The list requests the next page when messages are added, but such requests are ignored while a page is
    // loading. If all messages of this page were added while it was loading, load the next page here.
    if (page.hasMore && this.messages.oldest === oldestShown) await this.loadPage(size);
  }

  private async retryLater(): Promise<void> {
    // The list may request the page again as soon as this method returns, so wait before returning.
    await new Promise((resolve) => setTimeout(resolve, RETRY_DELAY_MS));
    // Load the page again after a reconnect. If the user has reached the end of the list, scrolling can't
    // trigger another request.
    retryOnReconnect(() => void this.loadMore());
  }
}
