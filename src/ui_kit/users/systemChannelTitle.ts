import { type TextKey, t } from '@/app/texts/texts';

const SYSTEM_CHANNELS = new Map<string, TextKey>([
  ['Quon通知', 'text00956'],
  ['服务消息', 'text00957'],
  ['关注我的', 'text00958'],
  ['赞过我的', 'text00959'],
  ['极速呼唤', 'text00960'],
  ['转载通知', 'text00961'],
  ['审核通知', 'text00357'],
]);

/** System conversations are named in Chinese by the servers; every other name is shown as it is. */
export function systemChannelTitle(name: string): string {
  const key = SYSTEM_CHANNELS.get(name);
  return key ? t(key) : name;
}
