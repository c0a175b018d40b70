import type { ServiceImpl } from '@connectrpc/connect';
import type { Conversation } from '@/api/schema/gen/im/v1/im_pb';
import { imUidOf } from '../../accounts/users';
import type { Backend } from '../../backend';
import { callerOf } from '../../gateway/authentication';

const MAX_MESSAGES = 200;

export function conversationService({ messenger, store }: Backend): ServiceImpl<typeof Conversation> {
  const { conversations, history } = messenger;
  return {
    /**
     * Returns every conversation, even those without new messages, because another device may have read,
     * muted or pinned them.
     */
    sync({ lastMsgSeqs, msgCount }, context) {
      const version = BigInt(store.nextNumber('im_sync'));
      const limit = Math.min(msgCount || MAX_MESSAGES, MAX_MESSAGES);
      const uid = imUidOf(callerOf(context).userId);
      const list = history.conversations(uid, readSyncKey(lastMsgSeqs), limit);
      return { list: list.map((conversation) => ({ ...conversation, version })) };
    },
    delete({ channelId }, context) {
      conversations.remove(imUidOf(callerOf(context).userId), channelId);
      return {};
    },
    clearUnread({ channelId }, context) {
      conversations.clearUnread(imUidOf(callerOf(context).userId), channelId);
      return {};
    },
  };
}

/**
 * Parses a sync key such as "channel:type:number|channel:type:number". Returns the sequence number of the
 * device's latest message in each conversation.
 */
function readSyncKey(key: string): Map<string, number> {
  const entries = key.split('|').map((entry) => entry.split(':'));
  return new Map(entries.map(([channelId = '', , seq]) => [channelId, Number(seq) || 0]));
}
