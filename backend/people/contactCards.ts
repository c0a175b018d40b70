import type { Language } from '../formatting';

/** The kinds of contact that people can put on their card. Each icon ships with the client. */
const kinds: [type: string, zh: string, en: string][] = [
  ['wechat', '微信', 'WeChat'],
  ['phone', '手机号', 'Phone'],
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

/** All kinds in their order, those without a value too. */
export function contactCards(values: Record<string, string>, language: Language) {
  return kinds.map(([type, zh, en]) => ({
    type,
    name: language === 'zh' ? zh : en,
    value: values[type] ?? '',
    icon: iconOf(type),
  }));
}

/** What stands on the card that somebody sends: one of these kinds, and no name or picture of his own. */
export function contactKindOf(name: string, icon: string): { name: string; icon: string } | undefined {
  const kind = kinds.find(([type]) => icon === iconOf(type));
  return kind && { name: kind.includes(name) ? name : kind[1], icon };
}
