import type { ConversationInfo } from '@/api/schema/gen/im/v1/im_pb';
import { FROM_CACHE } from '@/app/sync/logicalClock';
import type { MutationQueue } from '@/app/sync/MutationQueue';
import type { ImClient } from '@/im/client/ImClient';
import { type ChannelKey, ChannelType, type MessageRecord } from '@/im/client/store/records';

/** In ms: so long after it has heard what was read here, the server's word of that may still come. */
const ECHO = 10_000;

/**
 * Whether a chat stands above the others, whether it is silent, and what the user has deleted or taken back: the phone's database
 * has all of it as he chose last, wherever he did.
 */
export class ChatMutations {
  /** When the server has heard last that a chat was read here. */
  private readonly readReportedAt = new Map<string, number>();

  constructor(
    private readonly mutationQueue: MutationQueue,
    { channels, messages }: Pick<ImClient, 'channels' | 'messages'>,
    reportError: (error: unknown) => void,
  ) {
    mutationQueue.subscribe('recall', (messageId, change) => {
      messages.saveMessageExtras([{ messageId, ...change }]).catch(reportError);
    });
    mutationQueue.subscribe('messageDeletion', (_, { clientMsgNo, isDeleted }) => {
      const change = isDeleted ? messages.deleteWithClientMsgNo : messages.restoreWithClientMsgNo;
      change.call(messages, clientMsgNo).catch(reportError);
    });
    // Its refusal was the user's own: now it would read as if the other one took no messages.
    mutationQueue.subscribe('block', (_, { isBlocking, imUid }) => {
      if (isBlocking || !imUid) return;
      messages.reopenRefused({ channelId: imUid, channelType: ChannelType.person }).catch(reportError);
    });
    mutationQueue.onSettled('read', (channelId) => this.readReportedAt.set(channelId, performance.now()));
    for (const name of ['top', 'mute'] as const) {
      mutationQueue.subscribe(name, (channelId, isOn) => {
        const change = { channelId, channelType: ChannelType.person, [name]: isOn };
        channels.saveChannel(change).catch(reportError);
      });
    }
  }

  /** The message goes on both sides, and comes back when the server refuses. */
  recall({ messageId, channelId, channelType }: MessageRecord): Promise<boolean> {
    const change = { channelId, channelType };
    return this.mutationQueue.mutate(
      'recall',
      messageId,
      { ...change, revoke: true },
      { ...change, revoke: false },
    );
  }

  /** For this user only. */
  delete({ messageId, channelId, clientMsgNo }: MessageRecord): Promise<boolean> {
    const message = { channelId, clientMsgNo };
    return this.mutationQueue.mutate(
      'messageDeletion',
      messageId,
      { ...message, isDeleted: true },
      { ...message, isDeleted: false },
    );
  }

  /** Up to this message. Where nothing has been written yet, or nothing since he read it last, there is nothing to tell. */
  async markRead({ channelId, channelType }: ChannelKey, newestSeq: number, reader: string): Promise<void> {
    const lastRead = this.mutationQueue.reconcile('read', channelId, undefined, FROM_CACHE);
    if (newestSeq > (lastRead?.newestSeq ?? 0))
      await this.mutationQueue.mutate('read', channelId, { channelType, newestSeq, reader }, undefined);
  }

  /**
   * The server tells all of the user's phones that a chat was read, also the one that said so. There it is no news, and
   * somebody may have written since.
   */
  isOwnReadEcho(channelId: string): boolean {
    const reportedAt = this.readReportedAt.get(channelId) ?? Number.NEGATIVE_INFINITY;
    return (
      this.mutationQueue.pendingValue('read', channelId) !== undefined ||
      performance.now() - reportedAt < ECHO
    );
  }

  /** What the server says of a chat, except where the user has chosen since it was asked. */
  reconcile(channelId: string, { stick, mute }: { stick: boolean; mute: boolean }, requestedAt: number) {
    return {
      stick: this.mutationQueue.reconcile('top', channelId, stick, requestedAt),
      mute: this.mutationQueue.reconcile('mute', channelId, mute, requestedAt),
    };
  }

  /** The same for a chat in a sync, which the user may also have read, cleared or deleted since. */
  reconcileSync(info: ConversationInfo, requestedAt: number): ConversationInfo {
    const { channelId, unread, lastMsgSeq, offsetMsgSeq, messages } = info;
    const reading = this.mutationQueue.reconcile('read', channelId, undefined, requestedAt);
    const isRead = reading && reading.newestSeq >= lastMsgSeq;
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
}
