import type { Mentions } from './parseRichText';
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

/** Names and tags end with the space after them, on their own line: until it is typed they are mere text. */
const TOKENS = /[@#]\S+ |\[[^\]]*(?:\]|$)/g;

export function findTokens(text: string, mentions: Mentions = {}): Token[] {
  return [...text.matchAll(TOKENS)].flatMap(({ 0: found, index: start }): Token[] => {
    const token = { start, end: start + found.length, text: found };
    if (found.startsWith('#')) return [{ ...token, kind: 'topic' }];
    if (found.startsWith('@')) return [{ ...token, kind: 'mention', userId: mentions[found.slice(1, -1)] }];
    return stickerOfCode(found) ? [{ ...token, kind: 'sticker' }] : [];
  });
}
