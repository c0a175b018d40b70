/*
 * Checks that the two translation tables match, and how `t`, `tCount` and `texts.use` behave with
 * the real tables.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import english from './en.json';
import { t, tCount, texts } from './texts';
import chinese from './zh.json';

// Order counts too, because the key arrays are compared item by item.
it('the Chinese and the English texts have the same keys', () => {
  expect(Object.keys(english)).toEqual(Object.keys(chinese));
});

describe('a translated text', () => {
  beforeEach(() => texts.use('en'));

  it('replaces a placeholder even if a letter directly follows it', () => {
    expect(t('snapExpiresIn', { x: 10 })).toBe('Expiring in 10s');
  });

  it('can contain three placeholders', () => {
    expect(t('shareLinkMessage', { x: 'Zed', y: 'a post', z: 'link' })).toMatch(/Zed.*a post.*link/);
  });

  it.each([
    [0, '0 months'],
    [1, '1 month'],
    [2, '2 months'],
  ])('uses the singular or plural that matches a count of %i', (count, text) => {
    expect(tCount(count, 'oneMonth', 'monthCount')).toBe(text);
  });

  it('ignores values for which it has no placeholder', () => {
    expect(t('home', { x: 1 })).toBe('Home');
  });
});

// Both loads run at once. `use` drops a table whose language is no longer the requested one, so
// Chinese wins whichever import finishes first.
it('the app uses the last chosen language, even if the user switches quickly', async () => {
  await Promise.all([texts.use('en'), texts.use('zh')]);
  expect(t('home')).toBe('首页');
});
