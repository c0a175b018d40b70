import { makeAutoObservable } from 'mobx';
import type { MessageRecord } from '@/im/client/store/records';
import type { ChatContext } from './ChatContext';
import type { ChatHistory } from './ChatHistory';
import type { ChatMessages } from './ChatMessages';

export interface MessageScroller {
  showNewest(): void;
  /** Scrolls to a loaded message. */
  showMessage(clientMsgNo: string): void;
  /** Reports to the chat whether the newest message is visible. */
  reportPosition(): void;
}

/**
 * The scroll position of a chat's message list. Can scroll to any message, and loads older messages first if
 * necessary.
 */
export class MessageScrolling {
  /** Whether the list is scrolled to the newest message. */
  isAtNewest = true;
  /** The number of messages from others that have arrived while the list was scrolled up. */
  newBelowCount = 0;
  /** The list's scroller. Undefined while the list isn't rendered. */
  scroller?: MessageScroller;

  constructor(
    private readonly context: ChatContext,
    private readonly messages: ChatMessages,
    private readonly history: ChatHistory,
  ) {
    makeAutoObservable(this, { scroller: false }, { autoBind: true, deep: false });
  }

  onScrolled(isAtNewest: boolean): void {
    this.isAtNewest = isAtNewest;
    if (isAtNewest) this.newBelowCount = 0;
  }

  /** Call this when messages from others have arrived. */
  countNew(count: number): void {
    if (!this.isAtNewest) this.newBelowCount += count;
  }

  showNewest(): void {
    this.scroller?.showNewest();
  }

  showMessage(clientMsgNo: string): Promise<void> {
    return this.loadAndShow(() => this.messages.get(clientMsgNo));
  }

  /** Scrolls to the message that a reply quotes. Replies contain only the `messageId` of that message. */
  showQuoted(messageId: string): Promise<void> {
    return this.loadAndShow(() => this.messages.getByMessageId(messageId));
  }

  private async loadAndShow(find: () => MessageRecord | undefined): Promise<void> {
    const message = await this.history.loadUntilFound(find);
    if (this.context.signal.aborted) return;
    if (message) this.scroller?.showMessage(message.clientMsgNo);
    else this.scroller?.reportPosition();
  }
}
