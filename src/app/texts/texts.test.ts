import { beforeEach, describe, expect, it } from 'vitest';
import english from './en.json';
import { t, texts } from './texts';
import chinese from './zh.json';

it('both languages have the same text keys', () => {
  expect(Object.keys(english)).toEqual(Object.keys(chinese));
});

describe('t', () => {
  beforeEach(() => texts.use('en'));

  it('replaces a placeholder that is directly followed by a letter', () => {
    expect(t('snapExpiresIn', { x: 10 })).toBe('Expiring in 10s');
  });

  it('inserts up to three values', () => {
    expect(t('shareLinkMessage', { x: 'Zed', y: 'a post', z: 'link' })).toMatch(/Zed.*a post.*link/);
  });

  it('ignores values that the text doesn’t use', () => {
    expect(t('home', { x: 1 })).toBe('Home');
  });
});

it('uses the language that was chosen last, whichever loads first', async () => {
  await Promise.all([texts.use('en'), texts.use('zh')]);
  expect(t('home')).toBe('首页');
});
