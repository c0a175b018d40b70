/*
 * Checks that `bannedWordIn` ignores case, matches inside longer words, returns a joined emoji
 * whole and accepts harmless text.
 */
import { expect, it } from 'vitest';
import { bannedWordIn } from './bannedWords';

it.each([
  ['我有 SMS 短信', 'sm'],
  ['qq 或 zy', 'zy'],
  ['👨‍🌾', '👨‍🌾'],
])('in the text %j, bannedWordIn finds the word %j', (text, word) => {
  expect(bannedWordIn(text)).toBe(word);
});

it('bannedWordIn returns undefined for a harmless text', () => {
  expect(bannedWordIn('周末徒步')).toBeUndefined();
});
