/*
 * Runs `findLanguages` on the list built from the language table, so the cases depend on the
 * table's names and aliases as well as on the matching.
 */
import { afterEach, describe, expect, it } from 'vitest';
import { texts } from '@/app/texts/texts';
import { findLanguages, spokenLanguages } from './languages';

// `texts` is shared, so English would otherwise carry over into later tests.
afterEach(() => texts.use('zh'));

describe('findLanguages', () => {
  it.each([
    ['a part of its name', '日', ['日语']],
    ['a part of a name with brackets', '英文(英', ['英语(英国)']],
    ['an alias', '粤语', ['中文(香港)']],
    ['one of several aliases', '普通话', ['中文(简体)']],
    ['an alias between spaces', ' 韩语 ', ['朝鲜语']],
    ['an alias with 文 in place of 语', '韩文', ['朝鲜语']],
    ['a longer alias with 文 in place of 语', '印尼文', ['印度尼西亚语']],
    // 韩国语 (Korean) contains 国语, but doesn't start with it.
    ['the start of an alias, not its end', '国语', ['中文(繁体)', '中文(简体)']],
  ])('finds a language by %s: "%s"', (_, query, found) => {
    // Compares the whole list in its sorted order, so an extra match fails too.
    expect(findLanguages(query, spokenLanguages.get()).map(({ name }) => name)).toEqual(found);
  });

  it.each([
    ['its English name', 'KOREAN', ['Korean (South Korea)']],
    ['an English alias', 'cantonese', ['Chinese (Hong Kong)']],
  ])('finds a language by %s, ignoring case: "%s"', async (_, query, found) => {
    // Must finish before `get()`, which names the languages in the current language.
    await texts.use('en');
    expect(findLanguages(query, spokenLanguages.get()).map(({ name }) => name)).toEqual(found);
  });
});
