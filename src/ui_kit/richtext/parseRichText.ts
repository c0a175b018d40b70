import { type Sticker, stickerOfCode } from './stickers';

/** User ids by the names under which people are mentioned. */
export type Mentions = Readonly<Record<string, number>>;

export type Piece =
  | { kind: 'text'; text: string }
  | { kind: 'sticker'; text: string; sticker: Sticker }
  | { kind: 'web'; text: string }
  | { kind: 'app'; text: string; link: string }
  | { kind: 'mention'; text: string; userId?: number }
  | { kind: 'topic'; text: string; tag: string };

/** What is recognised in a text; all else stays as it was written. */
export interface Marks {
  /** Sticker codes, web addresses and the app's own links. */
  links?: boolean;
  /** People, by name; "any" takes every word after an at sign for one. */
  mentions?: Mentions | 'any';
  topics?: boolean;
}

interface Pass {
  pattern: RegExp;
  build: (match: RegExpMatchArray) => Piece;
}

/** Nobody writes more; a text made to keep the patterns busy for minutes is shown as it is. */
const MAX_LENGTH = 10_000;

const plain = (text: string): Piece => ({ kind: 'text', text });

const stickers: Pass = {
  pattern: /\[.*?\]/g,
  build: ([code]) => {
    const sticker = stickerOfCode(code);
    return sticker ? { kind: 'sticker', text: code, sticker } : plain(code);
  },
};
const appLinks: Pass = {
  pattern: /<uri=(.[^>\n]*)>(.+?)<\/uri>/g,
  build: ([, link = '', label = '']) => ({ kind: 'app', text: label, link: link.replaceAll('"', '') }),
};
const webAddresses: Pass = {
  pattern: /(http|ftp|https):\/\/[\w\-_]+(\.[\w\-_]+)+([\w\-.,@?^=%&amp;:/~+#]*[\w\-@?^=%&amp;/~+#])?/g,
  build: ([text]) => ({ kind: 'web', text }),
};
const topics: Pass = {
  pattern: /#\S+/g,
  build: ([text]) => ({ kind: 'topic', text, tag: text.slice(1) }),
};

function people(mentions: Mentions | 'any'): Pass {
  const known = mentions === 'any' ? {} : mentions;
  return {
    pattern: new RegExp(`@(${namePattern(known)}?)(?=\\s|$)`, 'g'),
    build: ([text, name = '']) =>
      mentions === 'any' || Object.hasOwn(known, name)
        ? { kind: 'mention', text, userId: known[name] }
        : plain(text),
  };
}

/** A name may hold spaces when it is known; any other ends at the first one. */
export function namePattern(known: Mentions): string {
  const spaced = Object.keys(known).filter((name) => /\s/.test(name));
  const escaped = spaced.map((name) => name.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&'));
  return [...escaped.sort((a, b) => b.length - a.length), '\\S+'].join('|');
}

/** Without any of these a text holds nothing special; most don't. */
const SIGNS = /[[<@#]|:\/\//;

/** Cuts a text into what is drawn as written and what is drawn as something else. */
export function parseRichText(text: string, { links, mentions, topics: tags }: Marks): Piece[] {
  if (text !== '' && !SIGNS.test(text)) return [plain(text)];
  let pieces = [plain(text.slice(0, MAX_LENGTH))];
  // Each looks at what lies before the finds of the earlier ones: a link's target holds no second link, and an
  // address after a sticker stays text, as every client shows it.
  for (const pass of links ? [stickers, appLinks, webAddresses] : []) {
    const [start, ...found] = pieces;
    pieces = [...cut(start!, pass), ...found];
  }
  // People and topics may stand anywhere.
  for (const pass of [mentions && people(mentions), tags && topics]) {
    if (pass) pieces = pieces.flatMap((piece) => cut(piece, pass));
  }
  return [...pieces, plain(text.slice(MAX_LENGTH))].filter((piece) => piece.text !== '');
}

/** The same where nothing can be drawn, as in the phone's notifications: stickers go by their names. */
export function plainText(text: string): string {
  const pieces = parseRichText(text, { links: true });
  return pieces.map((piece) => (piece.kind === 'sticker' ? `[${piece.sticker.name}]` : piece.text)).join('');
}

/** Takes the finds out of a piece that is plain text. It goes on to start with plain text, even if that is empty. */
function cut(piece: Piece, { pattern, build }: Pass): Piece[] {
  const { kind, text } = piece;
  if (kind !== 'text') return [piece];
  const pieces: Piece[] = [];
  let done = 0;
  for (const match of text.matchAll(pattern)) {
    pieces.push(plain(text.slice(done, match.index)), build(match));
    done = match.index + match[0].length;
  }
  return [...pieces, plain(text.slice(done))];
}
