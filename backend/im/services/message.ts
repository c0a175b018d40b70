/*
 * Implements the Message service as a thin layer over the messenger. Each handler takes the user
 * from the request context, not from the request fields, and converts the id to an IM uid before
 * passing the work on. The two sync handlers return lists, the others an empty reply.
 */
import type { ServiceImpl } from '@connectrpc/connect';
import type { Message } from '@/api/schema/gen/im/v1/im_pb';
import { imUidOf } from '../../accounts/users';
import type { Backend } from '../../backend';
import { callerOf } from '../../gateway/authentication';
import { extraOf } from '../history';

const MAX_COMMANDS = 500;

export function messageService({ messenger }: Backend): ServiceImpl<typeof Message> {
  const { actions, chats, conversations } = messenger;
  return {
    read({ channelId, messageId }, context) {
      actions.markRead(imUidOf(callerOf(context).userId), channelId, messageId);
      return {};
    },
    delete({ channelId, messageIds }, context) {
      actions.deleteMessages(imUidOf(callerOf(context).userId), channelId, messageIds.map(String));
      return {};
    },
    revoke({ channelId, messageId }, context) {
      actions.recall(imUidOf(callerOf(context).userId), channelId, messageId);
      return {};
    },
    flame({ channelId, messageId }, context) {
      const { userId, token } = callerOf(context);
      actions.openSnap(imUidOf(userId), channelId, messageId, token);
      return {};
    },
    offset({ channelId, messageSeq }, context) {
      conversations.clearHistory(imUidOf(callerOf(context).userId), channelId, Number(messageSeq));
      return {};
    },
    syncCmd({ version, limit }, context) {
      // A limit of 0 counts as unset and gives 500; 20 stays 20, and 900 is cut to 500.
      const most = Math.min(limit || MAX_COMMANDS, MAX_COMMANDS);
      return { list: chats.commands.since(imUidOf(callerOf(context).userId), version, most) };
    },
    syncExtra({ channelId, version, limit }, context) {
      const room = chats.roomOf(imUidOf(callerOf(context).userId), channelId);
      const states = chats.log.statesSince(room, Number(version));
      // A limit of 0 returns all the states found, because no fixed maximum applies here, unlike
      // in syncCmd.
      return { extras: states.slice(0, limit || states.length).map(extraOf) };
    },
  };
}
