/*
 * Checks that matching ignores case, returns the lowercase word and doesn't look past spaces.
 */
import { expect, it } from 'vitest';
import { findBlockedWord } from './blockedWords';

it.each([
  ['Subway at 8', 'sub'],
  ['加微信，没有就 QQ', 'qq'],
  ['1st place', '1s'],
  ['Q Q', undefined],
  ['', undefined],
])('finds in %j the blocked word %j', (text, word) => {
  expect(findBlockedWord(text)).toBe(word);
});
