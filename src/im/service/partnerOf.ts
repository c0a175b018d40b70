import { t } from '@/app/texts/texts';
import { type ChannelRecord, ChannelType } from '@/im/client/store/records';
import type { People } from '@/people/People';
import type { Person } from '@/people/Person';
import { systemChannelOf } from './systemChannels';

export interface Partner {
  nickname: string;
  /** What the user calls him. */
  alias: string;
  avatar: string;
  /** Nobody for a group and for the product's own channels. */
  user?: Person;
}

/** With whom one writes there, as far as the phone knows. */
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
