import { ChannelType, type MessageRecord } from '@/im/client/store/records';
import type { ChatKind } from '../model/chatKinds';

const MIN_PAUSE_SECONDS = 6 * 60;
/** A Unix time in seconds. Older messages have time dividers only in group chats. */
const FIRST_LABELED_TIMESTAMP = 1_777_887_777;

/** The time is shown above the oldest loaded message, and above each message that follows a pause. */
export function needsTimeDivider(kind: ChatKind, message: MessageRecord, previous?: MessageRecord): boolean {
  if (message.timestamp < FIRST_LABELED_TIMESTAMP && kind.channelType !== ChannelType.group) return false;
  return !previous || message.timestamp - previous.timestamp >= MIN_PAUSE_SECONDS;
}
