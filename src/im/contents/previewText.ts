import type { MessageContent } from './MessageContent';

/** By content type. A text key stands for its text in the user's language. */
const PREVIEWS: Partial<Record<MessageContent['type'], string>> = {
  13: '[text00255]',
  14: '[text00270]',
  15: '[text00256]',
  16: '[text00343]',
  17: '[text00273]',
  18: 'text00298',
  19: '我已向你解锁我的隐私相册',
  20: '[text00348]',
  21: '[text00350]',
  23: '[text00276]',
  24: '[text00274]',
  25: '[text00275]',
  26: '[text01099]',
  2: '[图片]',
  4: '[语音]',
  5: '[视频]',
  7: '[名片]',
  [-1]: '[未知消息]',
};

/** One line for notifications and banners. */
export function previewText(content: MessageContent, translate: (key: string) => string): string {
  if (content.type === 12) return `[${content.data}]`;
  const preview = PREVIEWS[content.type];
  if (preview === undefined) return 'text' in content ? content.text : '';
  return preview.replace(/text\d{5}/, translate);
}
