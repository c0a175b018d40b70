/*
 * Describes how the app's system accounts are shown, and tells chats with people apart from other
 * channels. Both exported functions rely on `isSystemAccount`: one uses it to exclude these
 * accounts, the other to look up their page, avatar and title in a fixed table.
 */
import { isSystemAccount, type SystemAccount, systemAccounts } from '@/api/client/systemAccounts';
import type { RouteName } from '@/app/navigation/routeTable';
import type { TextKey } from '@/app/texts/texts';
import { type ChannelKey, ChannelType } from '@/im/client/store/records';

interface SystemChannel {
  /** The page that shows the account's messages. */
  route: Extract<RouteName, `/convo_message_${string}`>;
  avatar: string;
  /**
   * The key of a text, not the text itself.
   */
  title: TextKey;
}

/**
 * Because the type is a `Record` over `SystemAccount`, an account without an entry here is a
 * compile error. Avatars needn't be unique: the reviews and admin accounts share one.
 */
const systemChannels: Record<SystemAccount, SystemChannel> = {
  [systemAccounts.support]: {
    route: '/convo_message_service',
    avatar: 'assets/source/convo_avatar_cs.svg',
    title: 'channelSupport',
  },
  [systemAccounts.reviews]: {
    route: '/convo_message_notify',
    avatar: 'assets/source/convo_avatar_admin.svg',
    title: 'channelReviews',
  },
  [systemAccounts.admin]: {
    route: '/convo_message_admin',
    avatar: 'assets/source/convo_avatar_admin.svg',
    title: 'channelQuon',
  },
  [systemAccounts.followers]: {
    route: '/convo_message_fans',
    avatar: 'assets/source/convo_avatar_fans.svg',
    title: 'channelFollows',
  },
  [systemAccounts.likes]: {
    route: '/convo_message_belike',
    avatar: 'assets/source/convo_avatar_like.svg',
    title: 'channelLikes',
  },
  [systemAccounts.replies]: {
    route: '/convo_message_reply',
    avatar: 'assets/source/convo_avatar_reply.svg',
    title: 'channelForwards',
  },
  [systemAccounts.sparkles]: {
    route: '/convo_message_call',
    avatar: 'assets/source/convo_avatar_call.svg',
    title: 'channelSparkle',
  },
};

/** Whether the channel is a chat with a person. Returns false for groups and system accounts. */
export const isWithPerson = ({ channelId, channelType }: ChannelKey): boolean =>
  channelType === ChannelType.person && !isSystemAccount(channelId);

/** Returns undefined for the channel of a person or a group. */
export function systemChannelOf(channelId: string): SystemChannel | undefined {
  // The check also narrows the id to `SystemAccount`, which the table needs as its index type. An
  // id such as "quon-8" gives undefined.
  return isSystemAccount(channelId) ? systemChannels[channelId] : undefined;
}
