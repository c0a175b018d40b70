/*
 * Checks the text helpers on Unicode input where plain string methods fall short: folding for
 * search, detecting blank text, and shortening between whole graphemes.
 */
import { describe, expect, it } from 'vitest';
import { foldForSearch } from './foldForSearch';
import { isBlank } from './isBlank';
import { truncateText } from './truncateText';

describe('foldForSearch', () => {
  it.each([
    ['Turkish capitals', 'ibrahim', 'İbrahim'],
    ['accents', 'zoe', 'Zoé'],
    ['special letters', 'sulek strasse', 'Sułek Straße'],
    ['full-width letters', 'leo2', 'ＬＥＯ２'],
    ['the kind of apostrophe', "cote d'ivoire", 'Côte d’Ivoire'],
    ['the difference between “&” and “and”', 'trinidad and tobago', 'Trinidad & Tobago'],
    ['invisible characters', 'leo', 'Leo\u2060'],
  ])('ignores %s: "%s" finds "%s"', (_, typed, name) => {
    // Both sides are folded, because folding also rewrites letters: "Straße" and "strasse" meet at
    // "strasse".
    expect(foldForSearch(name)).toBe(foldForSearch(typed));
  });
});

describe('isBlank', () => {
  it.each([
    [true, 'an empty text', ''],
    [true, 'spaces and line breaks', ' \n\u3000'],
    [true, 'invisible characters', '\u200b\u2060\u3164\u2800\u202e'],
    [false, 'an emoji with an invisible part', '❤️'],
    [false, 'a full stop', '. '],
  ])('returns %s for %s', (expected, _, text) => {
    expect(isBlank(text)).toBe(expected);
  });
});

describe('truncateText', () => {
  // Lengths count UTF-16 units. A flag takes 4, so "ab" plus a flag needs 6 and loses the flag at
  // 4. The family is one grapheme of 8 units, so nothing remains.
  it.each([
    ['keeps a text that fits', { text: 'abc', maxLength: 3, expected: 'abc' }],
    ['removes a whole flag emoji if only half of it fits', { text: 'ab🇹🇷', maxLength: 4, expected: 'ab' }],
    ['keeps a flag emoji that just fits', { text: 'ab🇹🇷c', maxLength: 6, expected: 'ab🇹🇷' }],
    ['doesn’t split a family emoji', { text: '👨‍👩‍👧', maxLength: 4, expected: '' }],
  ])('%s', (_, { text, maxLength, expected }) => {
    expect(truncateText(text, maxLength)).toBe(expected);
  });
});
