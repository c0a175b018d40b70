/*
 * Checks where an excerpt begins and that words, composed emoji and sticker codes stay whole.
 */
import { expect, it } from 'vitest';
import { excerptOf } from './excerptOf';

// Each row holds a name, the text, the keyword and the expected excerpt. In the second row
// "hiking" starts at 38, so the excerpt may start at 26 at the latest, which is exactly where
// "shall" begins.
it.each([
  [
    'keeps a text with the keyword near its start',
    'shall we go hiking on Saturday?',
    'hiking',
    'shall we go hiking on Saturday?',
  ],
  [
    'starts with a whole word shortly before the keyword',
    'the weather is wonderful, shall we go hiking?',
    'hiking',
    '…shall we go hiking?',
  ],
  [
    'starts shortly before a keyword that was typed without its accents',
    'the weather is wonderful, shall we go to the café?',
    'cafe',
    '…we go to the café?',
  ],
  [
    'doesn’t cut an emoji that is composed of several characters',
    `${'早'.repeat(20)}👨‍👩‍👧‍👦👨‍👩‍👧‍👦去爬山`,
    '爬山',
    '…👨‍👩‍👧‍👦去爬山',
  ],
  [
    'doesn’t cut the code of a sticker',
    `${'a '.repeat(10)}[1003][1004][1005] hiking`,
    'hiking',
    '…[1004][1005] hiking',
  ],
  [
    'contains only the visible text of a link',
    'please <uri=quonapp://setting/edit>complete it</uri>',
    'complete',
    'please complete it',
  ],
])('the excerpt of a found message %s', (_, text, keyword, excerpt) => {
  expect(excerptOf(text, keyword)).toBe(excerpt);
});
