import { expect, it } from 'vitest';
import { foldForSearch } from './foldForSearch';
import { isBlank } from './isBlank';
import { truncateText } from './truncateText';

it.each([
  ['İbrahim', 'ibrahim'],
  ['Zoé', 'zoe'],
  ['ＬＥＯ２', 'leo2'],
  ['Côte d’Ivoire', "cote d'ivoire"],
  ['Trinidad & Tobago', 'trinidad and tobago'],
  ['Leo\u2060', 'leo'],
])('finds %j when the user types %j', (name, typed) => {
  expect(foldForSearch(name)).toBe(foldForSearch(typed));
});

it.each([
  ['', true],
  [' \n\u3000', true],
  ['\u200b\u2060\u3164\u2800\u202e', true],
  ['❤️', false],
  ['. ', false],
])('isBlank(%j) is %s', (text, blank) => {
  expect(isBlank(text)).toBe(blank);
});

it.each([
  ['abc', 3, 'abc'],
  ['ab🇹🇷', 4, 'ab'],
  ['ab🇹🇷c', 6, 'ab🇹🇷'],
  ['👨‍👩‍👧', 4, ''],
])('truncates %j to %i units without splitting a character', (text, maxLength, expected) => {
  expect(truncateText(text, maxLength)).toBe(expected);
});
