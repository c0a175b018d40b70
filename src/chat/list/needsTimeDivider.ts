import { ChannelType, type MessageRecord } from '@/im/client/store/records';
import type { ChatKind } from '../model/chatKinds';

const MIN_PAUSE_SECONDS = 6 * 60;
/** In seconds since 1970. Only groups show the time of earlier messages. */
const EARLIEST_SHOWN_TIME = 1_777_887_777;

/** Whether to show the time above a message: above the oldest loaded message, and after a pause. */
export function needsTimeDivider(kind: ChatKind, message: MessageRecord, previous?: MessageRecord): boolean {
  if (message.timestamp < EARLIEST_SHOWN_TIME && kind.channelType !== ChannelType.group) return false;
  return !previous || message.timestamp - previous.timestamp >= MIN_PAUSE_SECONDS;
}
