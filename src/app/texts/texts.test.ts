import { expect, it } from 'vitest';
import english from './en.json';
import { t, texts } from './texts';
import chinese from './zh.json';

it('has every text in both languages', () => {
  expect(Object.keys(english)).toEqual(Object.keys(chinese));
});

it('puts values into a text, also right before a letter, and leaves a text without them alone', async () => {
  await texts.use('en');
  expect(t('snapExpiresIn', { x: 10 })).toBe('Expiring in 10s');
  expect(t('shareLinkMessage', { x: 'Zed', y: 'a post', z: 'link' })).toMatch(/Zed.*a post.*link/);
  expect(t('home', { x: 1 })).toBe('Home');
});

it('ends in the language that was chosen last', async () => {
  await Promise.all([texts.use('en'), texts.use('zh')]);
  expect(t('home')).toBe('首页');
});
