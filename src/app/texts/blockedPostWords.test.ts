/*
 * Expects the filter to return the blocked word in lower case, not the text's spelling: `Subway`
 * gives `sub`.
 */
import { expect, it } from 'vitest';
import { findBlockedWord } from './blockedPostWords';

// `微信` precedes `QQ` in the second text, so position doesn't decide.
it.each([
  ['inside other words, ignoring case', { text: 'Subway at 8', found: 'sub' }],
  [
    'with the highest priority, even if another blocked word comes first',
    { text: '加微信，没有就 QQ', found: 'qq' },
  ],
  ['that starts with a digit', { text: '1st place', found: '1s' }],
])('the text filter finds a blocked word %s', (_, { text, found }) => {
  expect(findBlockedWord(text)).toBe(found);
});

// Without the space, the same letters match above.
it('the text filter doesn’t treat letters separated by spaces as a blocked word', () => {
  expect(findBlockedWord('Q Q')).toBeUndefined();
});

it('the text filter finds no blocked word in an empty text', () => {
  expect(findBlockedWord('')).toBeUndefined();
});
