import type { ImEvents } from '@/im/client/messages/ImEvents';
import {
  type ChannelKey,
  type ChannelRecord,
  isSameChannel,
  type MessageRecord,
} from '@/im/client/store/records';

/**
 * A page that shows a channel's messages. Its callbacks run after a change has been stored in the database.
 */
export interface OpenChat {
  /** The user can see the newest message, so new messages count as read immediately. */
  readonly isWatched?: boolean;
  /** Another page covers this one. */
  readonly isCovered?: boolean;
  /** Receives new messages, oldest first, including those that the user has just written. */
  onNewMessages(messages: readonly MessageRecord[]): void;
  /** A message has changed: it was sent, has failed, or was read, recalled or opened. */
  onMessageRefreshed?(message: MessageRecord): void;
  /** A message was deleted. It may belong to another chat. */
  onMessageDeleted?(clientMsgNo: string): void;
  onHistoryCleared?(): void;
  /** The channel's name, settings or local data have changed. */
  onChannelRefreshed?(channel: ChannelRecord): void;
  /** Called when the user logs out, before the database is closed. */
  saveDraft?(): Promise<void>;
}

/** The open chat pages, including covered ones. Several pages can show the same channel. */
export class OpenChats {
  private readonly chats = new Map<OpenChat, ChannelKey>();

  constructor(events: ImEvents) {
    events.newMessages.add('chat', (messages) => this.onNewMessages(messages));
    events.messageStored.add('chat', (message) => this.onNewMessages([message]));
    events.messageRefreshed.add('chat', (message) => this.onMessageRefreshed(message));
    events.messageDeleted.add('chat', (clientMsgNo) => this.onMessageDeleted(clientMsgNo));
    events.channelRefreshed.add('chat', (channel) => {
      for (const chat of this.of(channel)) chat.onChannelRefreshed?.(channel);
    });
    events.channelCleared.add('chat', (channel) => {
      for (const chat of this.of(channel)) chat.onHistoryCleared?.();
    });
  }

  /** Returns a function that the page must call when it is closed. */
  add(channel: ChannelKey, chat: OpenChat): () => void {
    this.chats.set(chat, channel);
    return () => this.chats.delete(chat);
  }

  /** Returns the open pages that show this channel. */
  of(channel: ChannelKey): OpenChat[] {
    return [...this.chats].filter(([, shown]) => isSameChannel(shown, channel)).map(([chat]) => chat);
  }

  /** The channels whose newest message the user can see. */
  get watched(): ChannelKey[] {
    return [...this.chats]
      .filter(([chat]) => chat.isWatched)
      .map(([, { channelId, channelType }]) => ({ channelId, channelType }));
  }

  async saveDrafts(): Promise<void> {
    await Promise.all([...this.chats.keys()].map((chat) => chat.saveDraft?.()));
  }

  private onNewMessages(messages: readonly MessageRecord[]): void {
    for (const [chat, channel] of [...this.chats]) {
      const chatMessages = messages.filter((message) => isSameChannel(message, channel));
      if (chatMessages.length > 0) chat.onNewMessages(chatMessages);
    }
  }

  private onMessageRefreshed(message: MessageRecord): void {
    if (message.extra.isMutualDeleted) this.onMessageDeleted(message.clientMsgNo);
    else for (const chat of this.of(message)) chat.onMessageRefreshed?.(message);
  }

  private onMessageDeleted(clientMsgNo: string): void {
    for (const chat of [...this.chats.keys()]) chat.onMessageDeleted?.(clientMsgNo);
  }
}
