/*
 * Checks substring matching against the profile word list, including case and precedence.
 */
import { expect, it } from 'vitest';
import { findBannedWord } from './bannedProfileWords';

// `zy` beats the earlier `qq` because list order decides.
it.each([
  ['我有 SMS 短信', 'sm'],
  ['qq 或 zy', 'zy'],
  ['👨‍🌾', '👨‍🌾'],
])('in the text %j, findBannedWord finds the word %j', (text, word) => {
  expect(findBannedWord(text)).toBe(word);
});

it('findBannedWord returns undefined for a harmless text', () => {
  expect(findBannedWord('周末徒步')).toBeUndefined();
});
