import { systemAccounts } from '@/api/client/systemAccounts';
import { CmdContent } from '@/im/contents';
import type { JsonMap } from '@/im/contents/json';
import type { MessageRecord } from '../store/records';

/** A command from the server that the app executes. */
export interface CmdRecord {
  cmd: string;
  param: JsonMap;
  /**
   * The row id of the newest message when the command arrived. A command that marks a chat as read doesn't
   * apply to later messages.
   */
  newestRow: number;
}

/**
 * Returns the command in a message. Returns undefined if the message contains no command, or if it isn't from
 * the system account `admin`. If the command doesn't name a channel, adds the message's channel.
 */
export function readCommand(message: MessageRecord, newestRow: number): CmdRecord | undefined {
  const { fromUid, body, channelId, channelType } = message;
  if (fromUid !== systemAccounts.admin || body.type !== CmdContent.type) return undefined;
  const { cmd, param } = body;
  if ('channel_id' in param) return { cmd, param, newestRow };
  return { cmd, param: { ...param, channel_id: channelId, channel_type: channelType }, newestRow };
}
