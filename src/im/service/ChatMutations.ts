import type { ConversationInfo } from '@/api/schema/gen/im/v1/im_pb';
import { nextTimestamp } from '@/app/sync/logicalClock';
import type { MutationQueue, MutationState } from '@/app/sync/MutationQueue';
import { serverNow } from '@/device/serverClock';
import type { ChannelKey, ConversationRecord, MessageRecord } from '@/im/client/store/records';

/**
 * When a chat is marked as read, the server notifies all of the user's devices, including this one. The
 * notification may take this long.
 */
const MAX_ECHO_DELAY_MS = 10_000;

/**
 * Changes that the user makes to chats and messages: reading, recalling and deleting. Prevents outdated
 * server replies from undoing these changes. Methods that receive a reply therefore also need `requestedAt`: a
 * timestamp from `nextTimestamp`, taken before the request was sent.
 */
export class ChatMutations {
  /** When the server confirmed that a chat was read on this device, by `channelId`. */
  private readonly readConfirmedAt = new Map<string, number>();
  /** When the user last marked all chats as read. */
  private allReadAt = {
    /** From `nextTimestamp`, to compare with requests. */
    timestamp: 0,
    /** The server's time, to compare with messages. */
    unixSeconds: 0,
  };

  constructor(private readonly mutationQueue: MutationQueue) {
    mutationQueue.onSettled('read', (channelId) => this.readConfirmedAt.set(channelId, performance.now()));
  }

  /**
   * Removes the message for all users. It stays visible until the server has confirmed the recall. If the server
   * can't be reached, resolves to "pending", and the recall is sent later.
   */
  async recall({ messageId, channelId, channelType }: MessageRecord): Promise<MutationState> {
    const change = { channelId, channelType };
    const isAccepted = await this.mutationQueue.mutate('recall', messageId, {
      from: { ...change, revoke: false },
      to: { ...change, revoke: true },
    });
    if (this.mutationQueue.pendingValue('recall', messageId) !== undefined) return 'pending';
    return isAccepted ? 'confirmed' : 'refused';
  }

  /** Removes the message for this user only. */
  delete({ messageId, channelId, clientMsgNo }: MessageRecord): Promise<boolean> {
    const message = { channelId, clientMsgNo };
    return this.mutationQueue.mutate('messageDeletion', messageId, {
      from: { ...message, isDeleted: false },
      to: { ...message, isDeleted: true },
    });
  }

  /** Marks the chat as read up to a message. Sends no request if the user has already read that message. */
  async markRead({ channelId, channelType }: ChannelKey, newestSeq: number, reader: string): Promise<void> {
    if (newestSeq > this.readSeq(channelId))
      await this.mutationQueue.mutate('read', channelId, { to: { channelType, newestSeq, reader } });
  }

  /** Marks the given chats as read. `extendMarkAllRead` does the same for chats that a running sync adds. */
  markAllRead(chats: readonly ConversationRecord[], reader: string): void {
    this.allReadAt = { timestamp: nextTimestamp(), unixSeconds: Math.floor(serverNow() / 1000) };
    for (const chat of chats) void this.markRead(chat, chat.lastMsgSeq, reader);
  }

  /**
   * Marks the chats of a sync reply as read if the user has marked all chats as read since the request. Chats
   * with newer messages stay unread.
   */
  extendMarkAllRead(infos: readonly ConversationInfo[], requestedAt: number, reader: string): void {
    if (requestedAt > this.allReadAt.timestamp) return;
    for (const info of infos) {
      const hasNewerMessages = Number(info.timestamp) > this.allReadAt.unixSeconds;
      if (info.unread > 0 && !hasNewerMessages) void this.markRead(info, info.lastMsgSeq, reader);
    }
  }

  /**
   * Whether this device has caused the server's notification that a chat was read. Such a notification is
   * ignored, because newer messages may have arrived since.
   */
  isOwnReadEcho(channelId: string): boolean {
    const confirmedAt = this.readConfirmedAt.get(channelId) ?? Number.NEGATIVE_INFINITY;
    return (
      this.mutationQueue.pendingValue('read', channelId) !== undefined ||
      performance.now() - confirmedAt < MAX_ECHO_DELAY_MS
    );
  }

  /**
   * Returns the chat's settings from a server reply, with the changes that the user has made since the
   * request.
   */
  reconcileSettings(
    channelId: string,
    { stick, mute }: { stick: boolean; mute: boolean },
    requestedAt: number,
  ) {
    return {
      stick: this.mutationQueue.userValue('top', channelId, { since: requestedAt }) ?? stick,
      mute: this.mutationQueue.userValue('mute', channelId, { since: requestedAt }) ?? mute,
    };
  }

  /** Returns a chat from a sync reply, with the changes that the user has made since the request. */
  reconcileSync(info: ConversationInfo, requestedAt: number): ConversationInfo {
    const { channelId, unread, lastMsgSeq, offsetMsgSeq, messages } = info;
    // Clearing and deleting a chat both hide its messages up to a sequence number.
    const clearedTo = Math.max(
      Number(offsetMsgSeq),
      this.mutationQueue.userValue('clearing', channelId, { since: requestedAt }) ?? 0,
      this.mutationQueue.userValue('deletion', channelId, { since: requestedAt }) ?? 0,
    );
    const readTo = Math.max(clearedTo, this.readSeq(channelId));
    return {
      ...info,
      ...this.reconcileSettings(channelId, info, requestedAt),
      unread: Math.min(unread, Math.max(0, lastMsgSeq - readTo)),
      offsetMsgSeq: BigInt(clearedTo),
      messages: messages.filter(({ messageSeq }) => messageSeq > clearedTo),
    };
  }

  /** Returns the sequence number of the newest message that the user has read on this device, or 0. */
  private readSeq(channelId: string): number {
    return this.mutationQueue.userValue('read', channelId)?.newestSeq ?? 0;
  }
}
