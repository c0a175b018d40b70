import { ImChannel, ImConversation, ImMessage } from '@/api/client/im';
import { PullMode } from '@/api/schema/gen/im/v1/im_pb';
import type { ImApi } from '@/im/client/messages/ImApi';

/** So many recent messages come with each conversation. */
const RECENT = 200;

/** What the IM client asks of the gateway. */
export const backEnd: Omit<ImApi, 'uploadAttachment'> = {
  syncConversations: async (syncKey) => (await ImConversation.sync(syncKey, RECENT, syncKey !== ''))?.list,
  syncChannelMessages: async ({ channelId, start, end, limit, direction }) => {
    const pullMode = direction === 'older' ? PullMode.PullModeDown : PullMode.PullModeUp;
    const range = { channelId, startMessageSeq: start, endMessageSeq: end, limit, pullMode };
    return (await ImChannel.syncMsg(range))?.messages;
  },
  syncMessageExtras: async ({ channelId, channelType }, version) =>
    (await ImMessage.syncExtra(channelId, channelType, version))?.extras,
};
