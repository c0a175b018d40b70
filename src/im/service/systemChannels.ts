import type { RouteName } from '@/app/navigation/routeTable';
import type { TextKey } from '@/app/texts/texts';

interface SystemChannel {
  /** The page that shows it, in place of a chat. */
  route: Extract<RouteName, `/convo_message_${string}`>;
  avatar: string;
  title: TextKey;
}

export const SUPPORT = 'quon-30';

/** The conversations that belong to the product. */
const systemChannels: Record<string, SystemChannel> = {
  [SUPPORT]: {
    route: '/convo_message_service',
    avatar: 'assets/source/convo_avatar_cs.svg',
    title: 'channelSupport',
  },
  'quon-43': {
    route: '/convo_message_notify',
    avatar: 'assets/source/convo_avatar_admin.svg',
    title: 'channelReviews',
  },
  QUON_ADMIN: {
    route: '/convo_message_admin',
    avatar: 'assets/source/convo_avatar_admin.svg',
    title: 'channelQuon',
  },
  QUON_PUSH_FOLLOW: {
    route: '/convo_message_fans',
    avatar: 'assets/source/convo_avatar_fans.svg',
    title: 'channelFollows',
  },
  QUON_PUSH_LIKE: {
    route: '/convo_message_belike',
    avatar: 'assets/source/convo_avatar_like.svg',
    title: 'channelLikes',
  },
  QUON_PUSH_REPLY: {
    route: '/convo_message_reply',
    avatar: 'assets/source/convo_avatar_reply.svg',
    title: 'channelForwards',
  },
  QUON_PUSH_CALL: {
    route: '/convo_message_call',
    avatar: 'assets/source/convo_avatar_call.svg',
    title: 'channelSparkle',
  },
};

/** Nothing for the channel of a person or a group. */
export function systemChannelOf(channelId: string): SystemChannel | undefined {
  return Object.hasOwn(systemChannels, channelId) ? systemChannels[channelId] : undefined;
}
