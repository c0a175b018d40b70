import { expect, it } from 'vitest';
import { firstPhoneNumberIn } from './firstPhoneNumberIn';

it.each([
  { rule: 'removes spaces', text: '138 0013 8000', number: '13800138000' },
  { rule: 'removes full-width brackets and dashes', text: '（010）8888－6666', number: '01088886666' },
  { rule: 'ignores the words around the number', text: '电话：010—88886666转8', number: '01088886666' },
  { rule: 'ignores a second number after a space', text: '010-88886666 13900001111', number: '01088886666' },
  { rule: 'ignores a second number after a semicolon', text: '88886666；13900001111', number: '88886666' },
  { rule: 'ignores a second number after a slash', text: '13900001111/010-88886666', number: '13900001111' },
  { rule: 'keeps the country code', text: '+86 13900001111', number: '+8613900001111' },
  { rule: 'removes the (0) after a country code', text: '+49 (0)30 1234567', number: '+49301234567' },
  { rule: 'keeps the pause before an extension', text: '(030) 1234567,12', number: '0301234567,12' },
  { rule: 'returns nothing for a text without a number', text: '微信同号', number: '' },
])('firstPhoneNumberIn $rule: $text', ({ text, number }) => {
  expect(firstPhoneNumberIn(text)).toBe(number);
});
