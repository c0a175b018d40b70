import { expect, it } from 'vitest';
import { excerptOf } from './excerptOf';

it.each([
  [
    'near the start: the whole text',
    'shall we go hiking on Saturday?',
    'hiking',
    'shall we go hiking on Saturday?',
  ],
  [
    'far from the start: from a whole word on',
    'the weather is wonderful, shall we go hiking?',
    'hiking',
    '…shall we go hiking?',
  ],
  [
    'after a composed emoji: from the whole emoji on',
    `${'早'.repeat(20)}👨‍👩‍👧‍👦👨‍👩‍👧‍👦去爬山`,
    '爬山',
    '…👨‍👩‍👧‍👦去爬山',
  ],
  [
    'after sticker codes: from a whole code on',
    `${'a '.repeat(10)}[1003][1004][1005] hiking`,
    'hiking',
    '…[1004][1005] hiking',
  ],
  [
    'in a link: only the visible text of the link',
    'please <uri=quonapp://setting/edit>complete it</uri>',
    'complete',
    'please complete it',
  ],
])('excerptOf shows a keyword %s', (_, text, keyword, excerpt) => {
  expect(excerptOf(text, keyword)).toBe(excerpt);
});
