/**
 * The accounts that belong to the product. Each is a person channel in everybody's list, and clients know
 * them by these ids and by these names, which they put into the user's language.
 */
export const systemChannels = {
  'quon-30': '服务消息',
  'quon-43': '审核通知',
  QUON_ADMIN: 'Quon通知',
  QUON_PUSH_FOLLOW: '关注我的',
  QUON_PUSH_LIKE: '赞过我的',
  QUON_PUSH_REPLY: '转载通知',
  QUON_PUSH_CALL: '极速呼唤',
} as const;

export type SystemChannel = keyof typeof systemChannels;

/** The customer service: the one system account that people can write to. */
export const SUPPORT: SystemChannel = 'quon-30';

/** Whoever sends a command; clients obey commands from nobody else. */
export const COMMANDER: SystemChannel = 'QUON_ADMIN';

export const isSystemChannel = (uid: string): uid is SystemChannel => Object.hasOwn(systemChannels, uid);
