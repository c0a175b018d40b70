import type { ConversationInfo } from '@/api/schema/gen/im/v1/im_pb';
import { FROM_CACHE, nextTimestamp } from '@/app/sync/logicalClock';
import type { MutationQueue } from '@/app/sync/MutationQueue';
import { serverNow } from '@/device/serverClock';
import type { ImClient } from '@/im/client/ImClient';
import {
  type ChannelKey,
  ChannelType,
  type ConversationRecord,
  type MessageRecord,
} from '@/im/client/store/records';

/**
 * When a chat is marked as read, the server notifies all of the user's devices, including this one. The
 * notification may take this long.
 */
const MAX_ECHO_DELAY_MS = 10_000;

/**
 * Applies what the user does to chats and messages (pin, mute, read, delete, recall) to the phone's database,
 * and prevents outdated server replies from undoing it.
 */
export class ChatMutations {
  /** When the server confirmed that a chat was read on this device, by `channelId`. */
  private readonly readConfirmedAt = new Map<string, number>();
  /** When the user last marked all chats as read: as a logical timestamp, and in ms since 1970. */
  private allRead = { timestamp: 0, timeMs: 0 };

  constructor(
    private readonly mutationQueue: MutationQueue,
    { channels, messages }: Pick<ImClient, 'channels' | 'messages'>,
    reportError: (error: unknown) => void,
  ) {
    mutationQueue.subscribe('recall', (messageId, change) => {
      messages.saveMessageExtras([{ messageId, ...change }]).catch(reportError);
    });
    mutationQueue.subscribe('messageDeletion', (_, { clientMsgNo, isDeleted }) => {
      const change = isDeleted
        ? messages.deleteWithClientMsgNo(clientMsgNo)
        : messages.restoreWithClientMsgNo(clientMsgNo);
      change.catch(reportError);
    });
    // While the user blocks someone, the server refuses the user's messages to them. After the block has
    // ended, the user can send these messages again.
    mutationQueue.subscribe('block', (_, { isBlocking, imUid }) => {
      if (isBlocking || !imUid) return;
      messages.reopenRefused({ channelId: imUid, channelType: ChannelType.person }).catch(reportError);
    });
    mutationQueue.onSettled('read', (channelId) => this.readConfirmedAt.set(channelId, performance.now()));
    for (const name of ['top', 'mute'] as const) {
      mutationQueue.subscribe(name, (channelId, isOn) => {
        const change = { channelId, channelType: ChannelType.person, [name]: isOn };
        channels.saveChannel(change).catch(reportError);
      });
    }
  }

  /** Removes the message for all users. If the server refuses, the message reappears. */
  recall({ messageId, channelId, channelType }: MessageRecord): Promise<boolean> {
    const change = { channelId, channelType };
    return this.mutationQueue.mutate('recall', messageId, {
      from: { ...change, revoke: false },
      to: { ...change, revoke: true },
    });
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
    if (newestSeq > this.seqReadSince(FROM_CACHE, channelId))
      await this.mutationQueue.mutate('read', channelId, { to: { channelType, newestSeq, reader } });
  }

  /** Marks the given chats as read, and also chats that a running sync adds. */
  markAllRead(chats: readonly ConversationRecord[], reader: string): void {
    this.allRead = { timestamp: nextTimestamp(), timeMs: serverNow() };
    for (const chat of chats) void this.markRead(chat, chat.lastMsgSeq, reader);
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
  reconcile(channelId: string, { stick, mute }: { stick: boolean; mute: boolean }, requestedAt: number) {
    return {
      stick: this.mutationQueue.reconcile('top', channelId, stick, requestedAt),
      mute: this.mutationQueue.reconcile('mute', channelId, mute, requestedAt),
    };
  }

  /** Returns a chat from a sync reply, with the changes that the user has made since the request. */
  reconcileSync(info: ConversationInfo, requestedAt: number, reader: string): ConversationInfo {
    const { channelId, unread, lastMsgSeq, offsetMsgSeq, messages, timestamp } = info;
    const wasReadMeanwhile =
      requestedAt < this.allRead.timestamp && Number(timestamp) * 1000 <= this.allRead.timeMs;
    if (unread > 0 && wasReadMeanwhile) void this.markRead(info, lastMsgSeq, reader);
    const isRead = this.seqReadSince(requestedAt, channelId) >= lastMsgSeq;
    const clearedTo = Math.max(
      Number(offsetMsgSeq),
      this.mutationQueue.reconcile('clearing', channelId, undefined, requestedAt) ?? 0,
      this.mutationQueue.reconcile('deletion', channelId, undefined, requestedAt) ?? 0,
    );
    return {
      ...info,
      ...this.reconcile(channelId, info, requestedAt),
      unread: isRead ? 0 : Math.min(unread, lastMsgSeq - clearedTo),
      offsetMsgSeq: BigInt(clearedTo),
      messages: messages.filter(({ messageSeq }) => messageSeq > clearedTo),
    };
  }

  /**
   * Returns the sequence number of the newest message that the user has read on this device since
   * `timestamp`, or 0.
   */
  private seqReadSince(timestamp: number, channelId: string): number {
    return this.mutationQueue.reconcile('read', channelId, undefined, timestamp)?.newestSeq ?? 0;
  }
}
