/*
 * Checks `parseRichText` and `escapeMarkup` with one string per case: `sketch` joins the pieces
 * with "|", so an expected value shows both where the text was split and what each piece became.
 * Escaped names go through the same parser, and the last test limits its running time on long
 * input.
 */
import { describe, expect, it } from 'vitest';
import { escapeMarkup } from './escapeMarkup';
import { type MarkupOptions, type Piece, parseRichText } from './parseRichText';
import { WORD_JOINER } from './wordJoiner';

/** Formats the parsed pieces as "plain text|<special piece>". */
const sketch = (text: string, options: MarkupOptions) =>
  parseRichText(text, options).map(sketchPiece).join('|');

function sketchPiece(piece: Piece): string {
  switch (piece.kind) {
    case 'text':
      return piece.text;
    case 'sticker':
      return `<${piece.sticker.name}>`;
    case 'app':
      return `<${piece.text} to ${piece.link}>`;
    case 'mention':
      return `<${piece.text} is ${piece.userId}>`;
    // URLs and topics show only their text, so a sketch can't tell one from the other.
    default:
      return `<${piece.text}>`;
  }
}

describe('parseRichText', () => {
  // "[9999]" matches the sticker pattern, but no sticker has that id, so `toPiece` returns
  // undefined and the text isn't split there.
  it.each([
    { text: '[1001]', pieces: '<晕>' },
    { text: '早[1003] 上[3014]好', pieces: '早|<微笑>| 上|<鄙视>|好' },
    { text: '[9999] and [hello]', pieces: '[9999] and [hello]' },
    { text: '👨‍👩‍👧[1008]👍🏽', pieces: '👨‍👩‍👧|<开心>|👍🏽' },
    { text: '', pieces: '' },
  ])('parses stickers: $text becomes $pieces', ({ text, pieces }) => {
    expect(sketch(text, { links: true })).toBe(pieces);
  });

  // "[Sat]" is no sticker, so the text after it still belongs to the first plain piece, the only
  // one searched for URLs.
  it.each([
    { text: '[Sat] https://a.cn', pieces: '[Sat] |<https://a.cn>' },
    { text: 'http://a.cn/x?b=1&c=2, ftp://b.org。', pieces: '<http://a.cn/x?b=1&c=2>|, |<ftp://b.org>|。' },
    { text: 'https://a.cn [1001]', pieces: '<https://a.cn>| |<晕>' },
    // All clients show a URL after a sticker as plain text.
    { text: '[1001] https://a.cn', pieces: '<晕>| https://a.cn' },
  ])('parses URLs: $text becomes $pieces', ({ text, pieces }) => {
    expect(sketch(text, { links: true })).toBe(pieces);
  });

  // In the last row the app link is never closed, so its rule doesn't match and the URL rule finds
  // the address inside.
  it.each([
    {
      text: '[Leo] posted. <uri=quonapp://post?id=1>Look</uri>',
      pieces: '[Leo] posted. |<Look to quonapp://post?id=1>',
    },
    {
      text: '<uri=quonapp://club?id=1>[Cat] Café</uri>',
      pieces: '<[Cat] Café to quonapp://club?id=1>',
    },
    {
      text: '请先 <uri="quonapp://setting/verify">人脸认证</uri> 再聊',
      pieces: '请先 |<人脸认证 to quonapp://setting/verify>| 再聊',
    },
    {
      text: '<uri=https://a.cn>甲</uri><uri=https://b.cn>乙</uri>',
      pieces: '<甲 to https://a.cn>|<乙 to https://b.cn>',
    },
    { text: '<uri=https://a.cn>甲', pieces: '<uri=|<https://a.cn>|>甲' },
  ])('parses the app links in $text', ({ text, pieces }) => {
    expect(sketch(text, { links: true })).toBe(pieces);
  });

  // "A Che" begins with another known name, "A", so the longer name has to be tried first.
  const mentions = { 林屿: 7, 'A Che': 8, A: 9, 'a+b': 10 };

  it.each([
    { text: '@林屿 早', pieces: '<@林屿 is 7>| 早' },
    { text: '早@林屿', pieces: '早|<@林屿 is 7>' },
    { text: '@林屿，早', pieces: '@林屿，早' },
    { text: '@A Che\n@A @a+b', pieces: '<@A Che is 8>|\n|<@A is 9>| |<@a+b is 10>' },
    { text: '@nobody @constructor @', pieces: '@nobody @constructor @' },
  ])('parses mentions: $text becomes $pieces', ({ text, pieces }) => {
    expect(sketch(text, { mentions })).toBe(pieces);
  });

  it('recognizes any name after @ as a mention if `mentions` is "any"', () => {
    expect(sketch('和 @林屿 去 a@b.cn', { mentions: 'any' })).toBe(
      '和 |<@林屿 is undefined>| 去 a|<@b.cn is undefined>',
    );
    expect(sketch('@constructor', { mentions: 'any' })).toBe('<@constructor is undefined>');
  });

  it('ends a hashtag at a space, a line break or the next hashtag', () => {
    expect(sketch('#徒步 #coffee☕ and#more\n#last', { topics: true })).toBe(
      '<#徒步>| |<#coffee☕>| and|<#more>|\n|<#last>',
    );
  });

  it('finds no hashtag in a URL', () => {
    expect(sketch('https://a.cn/faq#top #徒步', { topics: true })).toBe('https://a.cn/faq#top |<#徒步>');
  });

  it('finds mentions and hashtags after a sticker', () => {
    const text = '[1003] @林屿 #徒步 https://a.cn @A[1008]';
    expect(sketch(text, { links: true, topics: true, mentions })).toBe(
      '<微笑>| |<@林屿 is 7>| |<#徒步>| https://a.cn |<@A is 9>|<开心>',
    );
  });
});

describe('escapeMarkup', () => {
  it.each([
    ['a sticker code', { name: '[1003]' }],
    ['a web address', { name: 'https://a.cn' }],
    ['the end of an app link', { name: '</uri>' }],
    ['an app link', { name: '<uri=quonapp://setting>x</uri>' }],
    ['an opening bracket', { name: '[a' }],
    ['a closing bracket', { name: 'a]' }],
  ])('keeps %s in a name as plain text, even in an app link', (_, { name }) => {
    // Stickers are split off before app links, so an unescaped "[1003]" in the label would tear
    // the link apart.
    const text = `<uri=quonapp://user?id=1>${escapeMarkup(name)}</uri> and ${escapeMarkup(name)}`;
    // The joiners stay in the parsed text, so they are removed only after parsing, to compare with
    // the original name.
    const shownText = sketch(text, { links: true }).replaceAll(WORD_JOINER, '');
    expect(shownText).toBe(`<${name} to quonapp://user?id=1>| and ${name}`);
  });
});

// Only the first 10,000 characters reach the rules. Even so, each "[" may scan to the end for a
// "]", about 10,000 × 10,000 / 2 = 50 million steps.
it.each(['[', '<uri=a>', '#a', '@', 'http://'])(
  'parseRichText parses 100,000 repetitions of "%s" in less than a second',
  (part) => {
    const start = performance.now();
    parseRichText(part.repeat(100_000), { links: true, topics: true, mentions: { 'A Che': 8 } });
    expect(performance.now() - start).toBeLessThan(1000);
  },
);
