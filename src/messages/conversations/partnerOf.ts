import type { UserMetaExtended } from '@/api/schema/gen/user/v1/user_pb';
import { t } from '@/app/texts/texts';
import { ChannelType, type ConversationItem } from '@/im/client/store/records';
import type { ImController } from '@/im/service/ImController';
import { systemChannelOf } from '@/im/service/systemChannels';

export interface Partner {
  name: string;
  avatar: string;
  /** Nobody for a group and for the product's own channels. */
  user?: UserMetaExtended;
}

/** With whom a conversation is, as far as the phone knows. */
export function partnerOf({ channel }: ConversationItem, im: ImController): Partner {
  const system = systemChannelOf(channel.channelId);
  if (system) return { name: t(system.title), avatar: system.avatar };
  const user = channel.channelType === ChannelType.person ? im.users.of(channel.channelId) : undefined;
  return {
    name: channel.channelRemark || user?.remark || user?.nickname || channel.channelName,
    avatar: channel.avatar || user?.avatar || '',
    user,
  };
}
