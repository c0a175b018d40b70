import { ConnectError } from '@connectrpc/connect';
import { ImChannel, ImConversation, ImMessage } from '@/api/client/im';
import { isTimeout } from '@/api/client/rpcErrors';
import { type ConversationInfo, PullMode } from '@/api/schema/gen/im/v1/im_pb';
import type { Services } from '@/app/services';
import { nextTimestamp } from '@/app/sync/logicalClock';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import type { ImApi } from '@/im/client/messages/ImApi';
import type { MessageRange } from '@/im/client/store/History';
import type { ChannelKey, MessageRecord } from '@/im/client/store/records';
import { blockListOf } from '@/people/BlockList';
import type { ChatMutations } from './ChatMutations';
import type { Uploads } from './Uploads';
import { uploadAttachment } from './uploadAttachment';

const MESSAGES_PER_CHAT = 200;

/** The IM client's API calls. Changes that the user has made since a request override the reply. */
export class GatewayApi implements ImApi {
  /** Whether the server has answered the last conversation sync. */
  wasSyncAnswered = false;

  constructor(
    private readonly services: Services,
    private readonly im: { readonly mutations: ChatMutations; readonly uploads: Uploads },
  ) {}

  async syncConversations(syncKey: string): Promise<readonly ConversationInfo[] | undefined> {
    // First tell the server which chats the user has deleted or read offline. Otherwise, its reply would undo
    // these changes.
    await mutationQueueOf(this.services).flush('clearing', 'deletion', 'read');
    const requestedAt = nextTimestamp();
    // Also wait for the block list. Without it, a new phone would show the messages of blocked people in
    // groups.
    const [reply] = await Promise.all([
      this.fetchConversations(syncKey),
      blockListOf(this.services).untilLoaded(),
    ]);
    this.wasSyncAnswered = reply !== undefined;
    if (!reply) return undefined;
    const { mutations } = this.im;
    mutations.extendMarkAllRead(reply, requestedAt, this.services.currentUser.profile.imUid);
    return reply.map((info) => mutations.reconcileSync(info, requestedAt));
  }

  async syncChannelMessages({ channelId, start, end, limit, direction }: MessageRange) {
    const mutationQueue = mutationQueueOf(this.services);
    const isClearing = () =>
      (['clearing', 'deletion'] as const).some(
        (name) => mutationQueue.pendingValue(name, channelId) !== undefined,
      );
    // Until the server knows that the user has cleared the chat, its reply would contain the cleared
    // messages.
    if (isClearing()) await mutationQueue.flush('clearing', 'deletion');
    if (isClearing()) return undefined;
    const pullMode = direction === 'older' ? PullMode.PullModeDown : PullMode.PullModeUp;
    const range = { channelId, startMessageSeq: start, endMessageSeq: end, limit, pullMode };
    return (await ImChannel.syncMsg(range))?.messages;
  }

  async syncMessageExtras({ channelId, channelType }: ChannelKey, version: number) {
    return (await ImMessage.syncExtra(channelId, channelType, version))?.extras;
  }

  uploadAttachment(message: MessageRecord, signal: AbortSignal) {
    return this.im.uploads.track(message.clientMsgNo, (onProgress) =>
      uploadAttachment(this.services, message, onProgress, signal),
    );
  }

  /**
   * If the reply times out, because there are many chats and the connection is slow, fetches only the newest
   * message of each chat. Chats load their missing messages when they are opened. Until then, the message
   * search doesn't find them.
   */
  private async fetchConversations(
    syncKey: string,
    messagesPerChat = MESSAGES_PER_CHAT,
  ): Promise<ConversationInfo[] | undefined> {
    const isFirstSync = syncKey === '';
    try {
      return (await ImConversation.sync(syncKey, messagesPerChat, !isFirstSync))?.list;
    } catch (error) {
      if (!(error instanceof ConnectError)) throw error;
      const canFetchLess = isTimeout(error) && messagesPerChat > 1;
      return canFetchLess ? this.fetchConversations(syncKey, 1) : undefined;
    }
  }
}
