/*
 * Checks how `phoneDigits` cleans up typed or pasted numbers; "86138001" keeps its 86 because
 * fewer than 11 digits follow.
 */
import { expect, it } from 'vitest';
import { phoneDigits } from './phoneNumber';

it.each([
  ['+86 138 0013 8000', '13800138000'],
  ['8613800138000', '13800138000'],
  ['00861３８００１３８０００', '13800138000'],
  ['138001380001', '13800138000'],
  ['1380013800', '1380013800'],
  ['86138001', '86138001'],
])('the phone field turns "%s" into "%s"', (text, phone) => {
  expect(phoneDigits(text)).toBe(phone);
});
