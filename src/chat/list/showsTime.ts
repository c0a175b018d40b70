import { ChannelType, type MessageRecord } from '@/im/client/store/records';
import type { ChatKind } from '../model/chatKinds';

/** In seconds: so long nobody wrote. */
const PAUSE = 6 * 60;
/** People's chats began to keep their times then; an earlier one stands for none. In seconds since 1970. */
const FIRST_TIME = 1_777_887_777;

/** Whether the time stands above a message: at the start of what is here, and after a pause. */
export function showsTime(kind: ChatKind, message: MessageRecord, before?: MessageRecord): boolean {
  if (message.timestamp < FIRST_TIME && kind.channelType !== ChannelType.group) return false;
  return !before || message.timestamp - before.timestamp >= PAUSE;
}
