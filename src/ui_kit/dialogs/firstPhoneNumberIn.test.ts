/*
 * Feeds sample texts to firstPhoneNumberIn and compares the exact string it returns, so a stray
 * space or comma also fails a case.
 */
import { expect, it } from 'vitest';
import { firstPhoneNumberIn } from './firstPhoneNumberIn';

// In '138 0013 8000' no space follows seven digits in a row, so the number stays whole. In
// '010-88886666 13900001111' the space follows eight digits and precedes eleven, so the rest is
// cut.
it.each([
  ['removes spaces', '138 0013 8000', '13800138000'],
  ['removes full-width brackets and dashes', '（010）8888－6666', '01088886666'],
  ['ignores the words around the number', '电话：010—88886666转8', '01088886666'],
  ['ignores a second number after a space', '010-88886666 13900001111', '01088886666'],
  ['ignores a second number after a semicolon', '88886666；13900001111', '88886666'],
  ['ignores a second number after a slash', '13900001111/010-88886666', '13900001111'],
  ['keeps the country code', '+86 13900001111', '+8613900001111'],
  ['removes the (0) after a country code', '+49 (0)30 1234567', '+49301234567'],
  ['keeps the pause before an extension', '(030) 1234567,12', '0301234567,12'],
  ['returns nothing for a text without a number', '微信同号', ''],
])('firstPhoneNumberIn %s: %s', (_, text, number) => {
  expect(firstPhoneNumberIn(text)).toBe(number);
});
