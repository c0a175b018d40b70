import { type Mentions, namePattern, TOPIC_PATTERN } from './parseRichText';
import { stickerOfCode } from './stickers';

/** A part of a `RichInput`'s text that has its own style and is deleted as a whole. */
export interface Token {
  kind: 'mention' | 'topic' | 'sticker';
  start: number;
  end: number;
  text: string;
  /** Set if the user picked the mentioned person from the list. */
  userId?: number;
}

export const ALL_TOKEN_KINDS = ['mention', 'topic', 'sticker'] as const satisfies Token['kind'][];

/**
 * A mention becomes a token when the user types a space after it. A topic also becomes a token when the user
 * types a line break after it.
 */
const patterns = {
  mention: (mentions: Mentions) => `@(${namePattern(mentions)}) `,
  topic: () => `${TOPIC_PATTERN}(?: |(?=\\s))`,
  sticker: () => '\\[[^\\]]*(?:\\]|$)',
};

export function findTokens(
  text: string,
  mentions: Mentions = {},
  kinds: readonly Token['kind'][] = ALL_TOKEN_KINDS,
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
