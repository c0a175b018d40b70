import { type TextKey, t } from '@/app/texts/texts';

const SYSTEM_CHANNELS = new Map<string, TextKey>([
  ['Quon通知', 'channelQuon'],
  ['服务消息', 'channelSupport'],
  ['关注我的', 'channelFollows'],
  ['赞过我的', 'channelLikes'],
  ['极速呼唤', 'channelSparkle'],
  ['转载通知', 'channelForwards'],
  ['审核通知', 'channelReviews'],
]);

/** System conversations are named in Chinese by the servers; every other name is shown as it is. */
export function systemChannelTitle(name: string): string {
  const key = SYSTEM_CHANNELS.get(name);
  return key ? t(key) : name;
}
