import { describe, expect, it } from 'vitest';
import { foldForSearch } from './foldForSearch';
import { isBlank } from './isBlank';
import { truncateText } from './truncateText';

describe('foldForSearch', () => {
  it.each([
    { difference: 'Turkish capitals', name: 'İbrahim', typed: 'ibrahim' },
    { difference: 'accents', name: 'Zoé', typed: 'zoe' },
    { difference: 'full-width letters', name: 'ＬＥＯ２', typed: 'leo2' },
    { difference: 'apostrophes', name: 'Côte d’Ivoire', typed: "cote d'ivoire" },
    { difference: '"&" and "and"', name: 'Trinidad & Tobago', typed: 'trinidad and tobago' },
    { difference: 'invisible characters', name: 'Leo\u2060', typed: 'leo' },
  ])('ignores $difference: $typed finds $name', ({ name, typed }) => {
    expect(foldForSearch(name)).toBe(foldForSearch(typed));
  });
});

describe('isBlank', () => {
  it.each([
    { kind: 'an empty text', text: '', expected: true },
    { kind: 'spaces and line breaks', text: ' \n\u3000', expected: true },
    { kind: 'invisible characters', text: '\u200b\u2060\u3164\u2800\u202e', expected: true },
    { kind: 'an emoji with an invisible part', text: '❤️', expected: false },
    { kind: 'a full stop', text: '. ', expected: false },
  ])('returns $expected for $kind', ({ text, expected }) => {
    expect(isBlank(text)).toBe(expected);
  });
});

describe('truncateText', () => {
  it.each([
    { rule: 'keeps a text that fits', text: 'abc', maxLength: 3, expected: 'abc' },
    { rule: 'drops a flag that does not fit as a whole', text: 'ab🇹🇷', maxLength: 4, expected: 'ab' },
    { rule: 'keeps a flag that just fits', text: 'ab🇹🇷c', maxLength: 6, expected: 'ab🇹🇷' },
    { rule: 'does not split a family emoji', text: '👨‍👩‍👧', maxLength: 4, expected: '' },
  ])('$rule', ({ text, maxLength, expected }) => {
    expect(truncateText(text, maxLength)).toBe(expected);
  });
});
