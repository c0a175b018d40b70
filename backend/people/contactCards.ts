import type { Language } from '../formatting';

/**
 * The kinds of contact details that users can add to their profile. The app contains an icon for each kind.
 */
const kinds: [type: string, zh: string, en: string][] = [
  ['wechat', '微信', 'WeChat'],
  ['phone', '手机', 'Phone'],
  ['qq', 'QQ', 'QQ'],
  ['weibo', '微博', 'Weibo'],
  ['xhs', '小红书', 'RED'],
  ['douyin', '抖音', 'Douyin'],
  ['bili', '哔哩哔哩', 'Bilibili'],
  ['instagram', 'Instagram', 'Instagram'],
  ['facebook', 'Facebook', 'Facebook'],
  ['x', 'X', 'X'],
];

const iconOf = (type: string) => `contact_${type}.png`;

export const isContactKind = (type: string) => kinds.some(([kind]) => kind === type);

/** Returns the user's contact details in a fixed order, including empty ones. */
export function contactCards(values: Record<string, string>, language: Language) {
  return kinds.map(([type, zh, en]) => ({
    type,
    name: language === 'zh' ? zh : en,
    value: values[type] ?? '',
    icon: iconOf(type),
  }));
}

/**
 * Returns the official name and icon for contact details that a user sends, or undefined if the icon is
 * unknown.
 */
export function contactKindOf(name: string, icon: string): { name: string; icon: string } | undefined {
  const kind = kinds.find(([type]) => icon === iconOf(type));
  return kind && { name: kind.includes(name) ? name : kind[1], icon };
}
