import { t } from '@/app/texts/texts';
import { type ChannelRecord, ChannelType } from '@/im/client/store/records';
import type { People } from '@/people/People';
import type { Person } from '@/people/Person';
import { systemChannelOf } from './systemChannels';

interface Partner {
  nickname: string;
  /** The name that the user has given the partner. */
  alias: string;
  avatar: string;
  /** Undefined for groups and system accounts. */
  user?: Person;
}

/** Returns the person, group or system account with which the user chats in this channel. */
export function partnerOf(channel: ChannelRecord, people: People): Partner {
  const system = systemChannelOf(channel.channelId);
  if (system) return { nickname: t(system.title), alias: '', avatar: system.avatar };
  const user = channel.channelType === ChannelType.person ? people.getByImUid(channel.channelId) : undefined;
  return {
    nickname: user?.nickname || channel.channelName,
    alias: user?.alias || channel.channelRemark,
    avatar: user?.avatar || channel.avatar,
    user,
  };
}
