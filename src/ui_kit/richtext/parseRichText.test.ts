import { expect, it } from 'vitest';
import { escapeMarkup } from './escapeMarkup';
import { type MarkupOptions, type Piece, parseRichText } from './parseRichText';

/** Writes pieces as "text|<special piece>". */
const sketch = (text: string, marks: MarkupOptions) => parseRichText(text, marks).map(sketchPiece).join('|');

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
    default:
      return `<${piece.text}>`;
  }
}

it.each([
  ['[1001]', '<晕>'],
  ['早[1003] 上[3014]好', '早|<微笑>| 上|<鄙视>|好'],
  ['[9999] and [hello]', '[9999] and [hello]'],
  ['[Sat] https://a.cn', '[Sat] |<https://a.cn>'],
  ['[Leo] posted. <uri=quonapp://post?id=1>Look</uri>', '[Leo] posted. |<Look to quonapp://post?id=1>'],
  ['<uri=quonapp://club?id=1>[Cat] Café</uri>', '<[Cat] Café to quonapp://club?id=1>'],
  ['http://a.cn/x?b=1&c=2, ftp://b.org。', '<http://a.cn/x?b=1&c=2>|, |<ftp://b.org>|。'],
  // All clients show an address after a sticker as plain text.
  ['[1001] https://a.cn', '<晕>| https://a.cn'],
  ['https://a.cn [1001]', '<https://a.cn>| |<晕>'],
  // The target of an app link doesn't become a second link.
  [
    '请先 <uri="quonapp://setting/verify">人脸认证</uri> 再聊',
    '请先 |<人脸认证 to quonapp://setting/verify>| 再聊',
  ],
  ['<uri=https://a.cn>甲</uri><uri=https://b.cn>乙</uri>', '<甲 to https://a.cn>|<乙 to https://b.cn>'],
  ['<uri=https://a.cn>甲', '<uri=|<https://a.cn>|>甲'],
  ['👨‍👩‍👧[1008]👍🏽', '👨‍👩‍👧|<开心>|👍🏽'],
  ['', ''],
])('finds stickers and links in %j', (text, pieces) => {
  expect(sketch(text, { links: true })).toBe(pieces);
});

const mentions = { 林屿: 7, 'A Che': 8, A: 9, 'a+b': 10 };

it.each([
  ['@林屿 早', '<@林屿 is 7>| 早'],
  ['早@林屿', '早|<@林屿 is 7>'],
  ['@林屿，早', '@林屿，早'],
  ['@A Che\n@A @a+b', '<@A Che is 8>|\n|<@A is 9>| |<@a+b is 10>'],
  ['@nobody @constructor @', '@nobody @constructor @'],
])('finds mentions of known people in %j', (text, pieces) => {
  expect(sketch(text, { mentions })).toBe(pieces);
});

it('treats every word after an "@" as a mention if the option is "any"', () => {
  expect(sketch('和 @林屿 去 a@b.cn', { mentions: 'any' })).toBe(
    '和 |<@林屿 is undefined>| 去 a|<@b.cn is undefined>',
  );
});

it('ends a topic at the next space or line break', () => {
  expect(sketch('#徒步 #coffee☕ and#more\n#last', { topics: true })).toBe(
    '<#徒步>| |<#coffee☕>| and|<#more>|\n|<#last>',
  );
});

it('finds mentions and topics also after a sticker', () => {
  const marks = { links: true, topics: true, mentions };
  expect(sketch('[1003] @林屿 #徒步 https://a.cn @A[1008]', marks)).toBe(
    '<微笑>| |<@林屿 is 7>| |<#徒步>| https://a.cn |<@A is 9>|<开心>',
  );
});

it('finds no topic in a web address', () => {
  expect(sketch('https://a.cn/faq#top #徒步', { topics: true })).toBe('https://a.cn/faq#top |<#徒步>');
});

it.each(['[1003]', 'https://a.cn', '</uri>', '<uri=quonapp://setting>x</uri>', '[a', 'a]'])(
  'shows the name %j as plain text inside an app link when the name is escaped',
  (name) => {
    const text = `<uri=quonapp://user?id=1>${escapeMarkup(name)}</uri> and ${escapeMarkup(name)}`;
    const shown = sketch(text, { links: true }).replaceAll('\u2060', '');
    expect(shown).toBe(`<${name} to quonapp://user?id=1>| and ${name}`);
  },
);

it.each(['[', '<uri=a>', '#a', '@', 'http://'])(
  'parses 100,000 repetitions of %j in less than a second',
  (part) => {
    const start = performance.now();
    parseRichText(part.repeat(100_000), { links: true, topics: true, mentions });
    expect(performance.now() - start).toBeLessThan(1000);
  },
);
