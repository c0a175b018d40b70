import { expect, it } from 'vitest';
import { excerptOf } from './excerptOf';

it.each([
  ['near the start', 'shall we go hiking on Saturday?', 'hiking', 'shall we go hiking on Saturday?'],
  ['far off', 'the weather is wonderful, shall we go hiking?', 'hiking', '…shall we go hiking?'],
  ['behind a wide emoji', `${'早'.repeat(20)}👨‍👩‍👧‍👦👨‍👩‍👧‍👦去爬山`, '爬山', '…👨‍👩‍👧‍👦去爬山'],
  [
    'behind an emoji of the app',
    `${'a '.repeat(10)}[1003][1004][1005] hiking`,
    'hiking',
    '…[1004][1005] hiking',
  ],
  [
    'in the words of a link',
    'please <uri=quonapp://setting/edit>complete it</uri>',
    'complete',
    'please complete it',
  ],
])('shows a keyword %s between whole words and pictures', (_, text, keyword, excerpt) => {
  expect(excerptOf(text, keyword)).toBe(excerpt);
});
