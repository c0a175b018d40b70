import { t } from '@/app/texts/texts';
import { ChannelType, type ConversationItem } from '@/im/client/store/records';
import { systemChannelOf } from '@/im/service/systemChannels';
import type { People } from '@/people/People';
import type { Person } from '@/people/Person';

export interface Partner {
  name: string;
  avatar: string;
  /** Nobody for a group and for the product's own channels. */
  user?: Person;
}

/** With whom a conversation is, as far as the phone knows. */
export function partnerOf({ channel }: ConversationItem, people: People): Partner {
  const system = systemChannelOf(channel.channelId);
  if (system) return { name: t(system.title), avatar: system.avatar };
  const user = channel.channelType === ChannelType.person ? people.ofUid(channel.channelId) : undefined;
  return {
    name: user?.alias || channel.channelRemark || user?.nickname || channel.channelName,
    avatar: user?.avatar || channel.avatar,
    user,
  };
}
