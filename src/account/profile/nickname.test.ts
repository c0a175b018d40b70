/*
 * Checks how typed nicknames are cut, and that suggested nicknames already obey the same limit and
 * contain no forbidden words.
 */
import { expect, it, onTestFinished } from 'vitest';
import { findBannedWord } from '@/app/texts/bannedProfileWords';
import { findBlockedWord } from '@/app/texts/blockedPostWords';
import { texts } from '@/app/texts/texts';
import { limitNickname } from './nickname';
import { generateRandomNickname } from './randomNickname';

// The limit is a width of 20. Nine Chinese characters and an "a" make 19, so an emoji of length 2
// would reach 21 and is dropped whole.
it.each([
  ['keeps 10 Chinese characters', '一二三四五六七八九十多', '一二三四五六七八九十'],
  ['counts a Latin letter as half a Chinese character', '一二三四五六七八九abc', '一二三四五六七八九ab'],
  ['keeps 20 Latin letters', 'abcdefghijklmnopqrstu', 'abcdefghijklmnopqrst'],
  ['removes spaces', ' 小 满\t的\n周末　', '小满的周末'],
  ['doesn’t cut an emoji in half', '一二三四五六七八九a😀', '一二三四五六七八九a'],
  ['removes invisible characters', '\u200b\u202e\u2060\u3164\ufe0f\u200d满\u0000', '满'],
  ['keeps emojis that consist of several characters', '👨‍👩‍👧❤️👨‍👩‍👧ab', '👨‍👩‍👧❤️👨‍👩‍👧ab'],
  ['doesn’t cut an emoji that consists of several characters', '小满的周末👨‍👩‍👧👨‍👩‍👧', '小满的周末👨‍👩‍👧'],
])('limitNickname %s', (_, typed, nickname) => {
  expect(limitNickname(typed)).toBe(nickname);
});

it.each(['zh', 'en'] as const)('random nicknames (%s) are valid and hardly ever repeat', async (language) => {
  await texts.use(language);
  // The language is shared state, so it is restored even if an expectation fails.
  onTestFinished(() => texts.use('zh'));
  const names = Array.from({ length: 1000 }, generateRandomNickname);
  for (const name of names) {
    // An unchanged name proves that it was within the limit.
    expect(limitNickname(name)).toBe(name);
    expect(name.length).toBeGreaterThan(4);
    expect(findBannedWord(name)).toBeUndefined();
    expect(findBlockedWord(name)).toBeUndefined();
    if (language === 'en') expect(name).toMatch(/^[A-Za-z\d]+$/);
  }
  // Chance may repeat a few names, so the test doesn't demand 1000 different ones.
  expect(new Set(names).size).toBeGreaterThan(900);
});
