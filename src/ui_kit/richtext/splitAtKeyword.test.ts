/*
 * Checks that `splitAtKeyword` keeps the original spelling and puts matches at every second place,
 * with an empty part where a match touches the text's edge.
 */
import { expect, it } from 'vitest';
import { splitAtKeyword } from './splitAtKeyword';

it.each([
  ['ignores case and accents', 'Café or cafe?', 'CAFE', ['', 'Café', ' or ', 'cafe', '?']],
  ['finds the right position after the letter İ', 'İyi bir gün', 'Gun', ['İyi bir ', 'gün', '']],
  ['treats special characters as text', 'a.b (a+b)', 'a+b', ['a.b (', 'a+b', ')']],
])('splitting a text at a keyword %s', (_, text, keyword, parts) => {
  expect(splitAtKeyword(text, keyword)).toEqual(parts);
});
