import { ChannelType, type MessageRecord } from '@/im/client/store/records';
import type { ChatKind } from '../model/chatKinds';

const MIN_PAUSE_SECONDS = 6 * 60;
/** In seconds since 1970. Earlier messages have time labels only in group chats. */
const FIRST_LABELLED_TIMESTAMP = 1_777_887_777;

/** Whether to show the time above a message: above the oldest loaded message, and after a pause. */
export function needsTimeDivider(kind: ChatKind, message: MessageRecord, previous?: MessageRecord): boolean {
  if (message.timestamp < FIRST_LABELLED_TIMESTAMP && kind.channelType !== ChannelType.group) return false;
  return !previous || message.timestamp - previous.timestamp >= MIN_PAUSE_SECONDS;
}
