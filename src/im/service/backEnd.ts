import { ConnectError } from '@connectrpc/connect';
import { ImChannel, ImConversation, ImMessage } from '@/api/client/im';
import { isTimeout } from '@/api/client/reportRpcError';
import { PullMode } from '@/api/schema/gen/im/v1/im_pb';
import type { ImApi } from '@/im/client/messages/ImApi';

/** So many recent messages come with each conversation. */
const RECENT = 200;
/** Whoever has many chats and a slow line gets fewer until it works: a chat that he opens fetches the others. */
let recent = RECENT;

async function syncConversations(syncKey: string) {
  try {
    const reply = await ImConversation.sync(syncKey, recent, syncKey !== '');
    recent = RECENT;
    return reply?.list;
  } catch (error) {
    if (!(error instanceof ConnectError)) throw error;
    if (isTimeout(error)) recent = Math.ceil(recent / 10);
    return undefined;
  }
}

/** What the IM client asks of the gateway. */
export const backEnd: Omit<ImApi, 'uploadAttachment'> = {
  syncConversations,
  syncChannelMessages: async ({ channelId, start, end, limit, direction }) => {
    const pullMode = direction === 'older' ? PullMode.PullModeDown : PullMode.PullModeUp;
    const range = { channelId, startMessageSeq: start, endMessageSeq: end, limit, pullMode };
    return (await ImChannel.syncMsg(range))?.messages;
  },
  syncMessageExtras: async ({ channelId, channelType }, version) =>
    (await ImMessage.syncExtra(channelId, channelType, version))?.extras,
};
