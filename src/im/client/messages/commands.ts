import { CmdContent } from '@/im/contents';
import type { JsonMap } from '@/im/contents/json';
import type { MessageRecord } from '../store/records';
import { systemAccounts } from '../systemAccounts';
import type { RecvPacket } from '../wire/packets';

/** From anybody else a command is only a message that says nothing. */
const COMMANDER = systemAccounts.house;

/** How the server steers the app. */
export interface CmdRecord {
  cmd: string;
  param: JsonMap;
}

/** Without a channel of its own, a command is about the one that it came through. */
export function readCommand({ fromUid, body, channelId, channelType }: MessageRecord): CmdRecord | undefined {
  if (fromUid !== COMMANDER || body.type !== CmdContent.type) return undefined;
  const { cmd, param } = body;
  const hasChannel = 'channel_id' in param;
  return { cmd, param: hasChannel ? param : { ...param, channel_id: channelId, channel_type: channelType } };
}

/** Cuts a batch behind each command. What it says, as that a chat was read, is about the messages before it. */
export function cutBehindCommands(packets: readonly RecvPacket[]): RecvPacket[][] {
  const parts: RecvPacket[][] = [[]];
  for (const packet of packets) {
    parts.at(-1)!.push(packet);
    if (packet.fromUID === COMMANDER) parts.push([]);
  }
  return parts.filter((part) => part.length > 0);
}
