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
    avatar: 'assets/source/convo_avatar_cs.png',
    title: 'text00957',
  },
  'quon-43': {
    route: '/convo_message_notify',
    avatar: 'assets/source/convo_avatar_admin.png',
    title: 'text00357',
  },
  QUON_ADMIN: {
    route: '/convo_message_admin',
    avatar: 'assets/source/convo_avatar_admin.png',
    title: 'text00956',
  },
  QUON_PUSH_FOLLOW: {
    route: '/convo_message_fans',
    avatar: 'assets/source/convo_avatar_fans.png',
    title: 'text00958',
  },
  QUON_PUSH_LIKE: {
    route: '/convo_message_belike',
    avatar: 'assets/source/convo_avatar_like.png',
    title: 'text00959',
  },
  QUON_PUSH_REPLY: {
    route: '/convo_message_reply',
    avatar: 'assets/source/convo_avatar_reply.png',
    title: 'text00961',
  },
  QUON_PUSH_CALL: {
    route: '/convo_message_call',
    avatar: 'assets/source/convo_avatar_call.png',
    title: 'text00960',
  },
};

/** Nothing for the channel of a person or a group. */
export function systemChannelOf(channelId: string): SystemChannel | undefined {
  return Object.hasOwn(systemChannels, channelId) ? systemChannels[channelId] : undefined;
}
