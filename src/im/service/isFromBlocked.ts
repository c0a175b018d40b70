import { ChannelType, type MessageRecord } from '@/im/client/store/records';
import type { People } from '@/people/People';

/** Whom the user blocks he still meets in groups. What such people say there stands folded. */
export const isFromBlocked = (people: People, { channelType, fromUid }: MessageRecord): boolean =>
  channelType === ChannelType.group && people.getByImUid(fromUid).isBlocking;
