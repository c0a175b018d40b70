import { ChannelType, type MessageRecord } from '@/im/client/store/records';
import type { People } from '@/people/People';

/** Whom the user blocks he still meets in groups: what is said there stands folded until he opens it. */
export const isFolded = (people: People, { channelType, fromUid }: MessageRecord): boolean =>
  channelType === ChannelType.group && people.ofUid(fromUid).isBlocking;
