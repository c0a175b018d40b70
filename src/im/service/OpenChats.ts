import type { ImEvents } from '@/im/client/messages/ImEvents';
import type { ChannelKey, ChannelRecord, MessageRecord } from '@/im/client/store/records';

/** A page that shows a channel's messages. What it hears is in the database already, and needs no banner. */
export interface OpenChat {
  /** The user has its newest message before his eyes: what comes now is read as it arrives. */
  readonly isWatched?: boolean;
  /** Another page lies over it. */
  readonly isCovered?: boolean;
  /** Oldest first: received, or just written on this phone and on their way out. */
  onNewMessages(messages: readonly MessageRecord[]): void;
  /**
   * The same message as it is now: sent or failed, read, recalled, burned. It takes the old record's place.
   */
  onMessageRefreshed?(message: MessageRecord): void;
  /** All chats hear of it: a message that isn't theirs means nothing to them. */
  onMessageDeleted?(clientMsgNo: string): void;
  onHistoryCleared?(): void;
  /** Its name, its settings or what the phone keeps with it changed. */
  onChannelRefreshed?(channel: ChannelRecord): void;
  /** The account leaves, and its database closes: what stands half written belongs in there. */
  saveDraft?(): Promise<void>;
}

/** The chats that are on the screen or lie under another page; one channel can be open several times. */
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

  /** Returns what the page calls when it closes. */
  add(channel: ChannelKey, chat: OpenChat): () => void {
    this.chats.set(chat, channel);
    return () => this.chats.delete(chat);
  }

  of(channel: ChannelKey): OpenChat[] {
    return [...this.chats].filter(([, shown]) => isSame(shown, channel)).map(([chat]) => chat);
  }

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
      const own = messages.filter((message) => isSame(message, channel));
      if (own.length > 0) chat.onNewMessages(own);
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

const isSame = (one: ChannelKey, other: ChannelKey) =>
  one.channelId === other.channelId && one.channelType === other.channelType;
