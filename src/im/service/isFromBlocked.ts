import type { Services } from '@/app/services';
import { ChannelType, type MessageRecord } from '@/im/client/store/records';
import { blockListOf } from '@/people/BlockList';

/** Blocked people can still write in the user's groups. The app hides their messages there. */
export const isFromBlocked = (services: Services, { channelType, fromUid }: MessageRecord): boolean =>
  channelType === ChannelType.group && blockListOf(services).includes(fromUid);
