import { CmdContent } from '@/im/contents';
import type { JsonMap } from '@/im/contents/json';
import type { MessageRecord } from '../store/records';
import { systemAccounts } from '../systemAccounts';

/** From anybody else a command is only a message that says nothing. */
const COMMANDER = systemAccounts.admin;

/** How the server steers the app. */
export interface CmdRecord {
  cmd: string;
  param: JsonMap;
  /** The row of the newest message that was here when the command came: it says nothing of later ones. */
  newestRow: number;
}

/** Without a channel of its own, a command is about the one that it came through. */
export function readCommand(message: MessageRecord, newestRow: number): CmdRecord | undefined {
  const { fromUid, body, channelId, channelType } = message;
  if (fromUid !== COMMANDER || body.type !== CmdContent.type) return undefined;
  const { cmd, param } = body;
  if ('channel_id' in param) return { cmd, param, newestRow };
  return { cmd, param: { ...param, channel_id: channelId, channel_type: channelType }, newestRow };
}
