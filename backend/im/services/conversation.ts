import type { ServiceImpl } from '@connectrpc/connect';
import type { Conversation } from '@/api/schema/gen/im/v1/im_pb';
import { imUidOf } from '../../accounts/users';
import type { Backend } from '../../backend';
import { callerOf } from '../../gateway/authentication';

const MOST_MESSAGES = 200;

export function conversationService({ messenger, store }: Backend): ServiceImpl<typeof Conversation> {
  const { actions, history } = messenger;
  return {
    /**
     * Gives every conversation, new messages or not: what was read, muted or pinned on another device
     * shows in no message number.
     */
    sync({ lastMsgSeqs, msgCount }, context) {
      const version = BigInt(store.nextNumber('im_sync'));
      const limit = Math.min(msgCount || MOST_MESSAGES, MOST_MESSAGES);
      const uid = imUidOf(callerOf(context).userId);
      const conversations = history.conversations(uid, readSyncKey(lastMsgSeqs), limit);
      return { list: conversations.map((conversation) => ({ ...conversation, version })) };
    },
    delete({ channelId }, context) {
      actions.removeConversation(imUidOf(callerOf(context).userId), channelId);
      return {};
    },
    clearUnread({ channelId }, context) {
      actions.clearUnread(imUidOf(callerOf(context).userId), channelId);
      return {};
    },
  };
}

/** "channel:type:number" for each conversation that the device holds, joined by "|". */
function readSyncKey(key: string): Map<string, number> {
  const entries = key.split('|').map((entry) => entry.split(':'));
  return new Map(entries.map(([channelId = '', , seq]) => [channelId, Number(seq) || 0]));
}
