import { type Mentions, namePattern } from './parseRichText';
import { stickerOfCode } from './stickers';

/** A part of a typed text that is drawn unlike the rest and is deleted as a whole. */
export interface Token {
  kind: 'mention' | 'topic' | 'sticker';
  start: number;
  end: number;
  text: string;
  /** Of a mention that was picked. */
  userId?: number;
}

export const allKinds = ['mention', 'topic', 'sticker'] as const satisfies Token['kind'][];

/** Names and tags end with the space or the line's end after them: until it is typed they are mere text. */
const patterns = {
  mention: (mentions: Mentions) => `@(${namePattern(mentions)}) `,
  topic: () => '#\\S+(?: |(?=\\s))',
  sticker: () => '\\[[^\\]]*(?:\\]|$)',
};

export function findTokens(
  text: string,
  mentions: Mentions = {},
  kinds: readonly Token['kind'][] = allKinds,
): Token[] {
  const pattern = new RegExp(kinds.map((kind) => patterns[kind](mentions)).join('|'), 'g');
  return [...text.matchAll(pattern)].flatMap((match): Token[] => {
    const [found, name] = match;
    const token = { start: match.index, end: match.index + found.length, text: found };
    if (found.startsWith('#')) return [{ ...token, kind: 'topic' }];
    if (found.startsWith('[')) return stickerOfCode(found) ? [{ ...token, kind: 'sticker' }] : [];
    const userId = name && Object.hasOwn(mentions, name) ? mentions[name] : undefined;
    return [{ ...token, kind: 'mention', userId }];
  });
}
