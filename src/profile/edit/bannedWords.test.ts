import { expect, it } from 'vitest';
import { bannedWordIn } from './bannedWords';

it.each([
  ['我有 SMS 短信', 'sm'],
  ['qq 或 zy', 'zy'],
  ['👨‍🌾', '👨‍🌾'],
  ['周末徒步', undefined],
])('finds in the text %j the banned word %j', (text, word) => {
  expect(bannedWordIn(text)).toBe(word);
});
