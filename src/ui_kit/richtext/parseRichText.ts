import { type Sticker, stickerLabel, stickerOfCode } from './stickers';

/** Maps the name after each "@" to a user id. */
export type Mentions = Readonly<Record<string, number>>;

interface PlainText {
  kind: 'text';
  text: string;
}

export type Piece =
  | PlainText
  | { kind: 'sticker'; text: string; sticker: Sticker }
  | { kind: 'web'; text: string }
  | { kind: 'app'; text: string; link: string }
  | { kind: 'mention'; text: string; userId?: number }
  | { kind: 'topic'; text: string; tag: string };

/** The kinds of markup to parse. All other markup stays plain text. */
export interface MarkupOptions {
  /** Sticker codes, URLs and app links. */
  links?: boolean;
  /** With "any", every word after an "@" is a mention. */
  mentions?: Mentions | 'any';
  topics?: boolean;
}

interface Rule {
  pattern: RegExp;
  /** Returns undefined if the match is plain text after all. */
  toPiece: (match: RegExpMatchArray) => Piece | undefined;
}

/**
 * Text after this length isn't parsed, so that no message can freeze the app. Users can't write text this
 * long.
 */
const MAX_PARSED_LENGTH = 10_000;

const plain = (text: string): PlainText => ({ kind: 'text', text });

const stickerRule: Rule = {
  pattern: /\[.*?\]/g,
  toPiece: ([code]) => {
    const sticker = stickerOfCode(code);
    return sticker && { kind: 'sticker', text: code, sticker };
  },
};

const appLinkRule: Rule = {
  pattern: /<uri=(.[^>\n]*)>(.+?)<\/uri>/g,
  toPiece: ([, link = '', label = '']) => ({ kind: 'app', text: label, link: link.replaceAll('"', '') }),
};

/**
 * All clients use this pattern, including its odd "&amp;", so that a message has the same links everywhere.
 */
const urlRule: Rule = {
  pattern: /(http|ftp|https):\/\/[\w\-_]+(\.[\w\-_]+)+([\w\-.,@?^=%&amp;:/~+#]*[\w\-@?^=%&amp;/~+#])?/g,
  toPiece: ([text]) => ({ kind: 'web', text }),
};

/** Matches a topic. A "#" inside a URL doesn't start one. */
export const TOPIC_PATTERN = '(?<!://[\\w\\-.,@?^=%&;:/~+#]*)#\\S+';

const topicRule: Rule = {
  pattern: new RegExp(TOPIC_PATTERN, 'g'),
  toPiece: ([text]) => ({ kind: 'topic', text, tag: text.slice(1) }),
};

function mentionRule(mentions: Mentions | 'any'): Rule {
  const known = mentions === 'any' ? {} : mentions;
  return {
    pattern: new RegExp(`@(${namePattern(known)}?)(?=\\s|$)`, 'g'),
    toPiece: ([text, name = '']) => {
      // Every object has inherited properties, such as "constructor", which aren't names.
      const userId = Object.hasOwn(known, name) ? known[name] : undefined;
      const isMention = mentions === 'any' || userId !== undefined;
      return isMention ? { kind: 'mention', text, userId } : undefined;
    },
  };
}

/**
 * Returns a pattern that matches the known names, which can contain spaces, and any other name up to the
 * first space.
 */
export function namePattern(known: Mentions): string {
  const withSpaces = Object.keys(known).filter((name) => /\s/.test(name));
  const escaped = withSpaces.map((name) => name.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&'));
  // Longer names come first. Otherwise, "Ann Lee" would be found in "Ann Lee Wu".
  const longestFirst = escaped.sort((one, other) => other.length - one.length);
  return [...longestFirst, '\\S+'].join('|');
}

/** Most text contains none of these characters and needs no parsing. */
const MARKUP_START = /[[<@#]|:\/\//;

/** Splits text into plain text, stickers, links, mentions and topics. */
export function parseRichText(text: string, { links, mentions, topics }: MarkupOptions): Piece[] {
  if (text !== '' && !MARKUP_START.test(text)) return [plain(text)];
  const parsedText = text.slice(0, MAX_PARSED_LENGTH);
  let pieces = links ? splitAtLinks(parsedText) : [plain(parsedText)];
  if (mentions) pieces = splitPlainText(pieces, mentionRule(mentions));
  if (topics) pieces = splitPlainText(pieces, topicRule);
  return [...pieces, plain(text.slice(MAX_PARSED_LENGTH))].filter((piece) => piece.text !== '');
}

/**
 * Splits text at stickers, app links and URLs. App links are found only before the first sticker, and URLs
 * only before the first sticker or app link. All other clients do the same.
 */
function splitAtLinks(text: string): Piece[] {
  let pieces: Piece[] = [plain(text)];
  for (const rule of [stickerRule, appLinkRule, urlRule]) {
    const [plainStart, ...others] = pieces;
    pieces = [...split(plainStart!.text, rule), ...others];
  }
  return pieces;
}

const splitPlainText = (pieces: Piece[], rule: Rule): Piece[] =>
  pieces.flatMap((piece) => (piece.kind === 'text' ? split(piece.text, rule) : piece));

/**
 * Splits text at the matches of a rule. The result always starts and ends with plain text, which may be
 * empty.
 */
function split(text: string, { pattern, toPiece }: Rule): Piece[] {
  const pieces: Piece[] = [];
  let end = 0;
  for (const match of text.matchAll(pattern)) {
    const piece = toPiece(match);
    if (!piece) continue;
    pieces.push(plain(text.slice(end, match.index)), piece);
    end = match.index + match[0].length;
  }
  return [...pieces, plain(text.slice(end))];
}

/** Replaces stickers with "[name]", for places that can't show pictures, such as system notifications. */
export function plainText(text: string): string {
  const pieces = parseRichText(text, { links: true });
  return pieces
    .map((piece) => (piece.kind === 'sticker' ? `[${stickerLabel(piece.sticker)}]` : piece.text))
    .join('');
}
