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

/** Names and tags end with the space after them, on their own line: until it is typed they are mere text. */
const tokenPattern = (mentions: Mentions) =>
  new RegExp(`@(${namePattern(mentions)}) |#\\S+ |\\[[^\\]]*(?:\\]|$)`, 'g');

export function findTokens(text: string, mentions: Mentions = {}): Token[] {
  return [...text.matchAll(tokenPattern(mentions))].flatMap((match): Token[] => {
    const [found, name] = match;
    const token = { start: match.index, end: match.index + found.length, text: found };
    if (found.startsWith('#')) return [{ ...token, kind: 'topic' }];
    if (name === undefined) return stickerOfCode(found) ? [{ ...token, kind: 'sticker' }] : [];
    return [
      { ...token, kind: 'mention', userId: Object.hasOwn(mentions, name) ? mentions[name] : undefined },
    ];
  });
}
