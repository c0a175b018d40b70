import { afterEach, describe, expect, it } from 'vitest';
import { texts } from '@/app/texts/texts';
import { findLanguages, spokenLanguages } from './languages';

afterEach(() => texts.use('zh'));

describe('findLanguages', () => {
  it.each([
    { by: 'a part of its name', query: '日', found: ['日语'] },
    { by: 'a part of a name with brackets', query: '英文(英', found: ['英语(英国)'] },
    { by: 'an alias', query: '粤语', found: ['中文(香港)'] },
    { by: 'one of several aliases', query: '普通话', found: ['中文(简体)'] },
    { by: 'an alias between spaces', query: ' 韩语 ', found: ['朝鲜语'] },
    { by: 'an alias with 文 in place of 语', query: '韩文', found: ['朝鲜语'] },
    { by: 'a longer alias with 文 in place of 语', query: '印尼文', found: ['印度尼西亚语'] },
    // 韩国语 (Korean) contains 国语, but doesn't start with it.
    { by: 'the start of an alias, not its end', query: '国语', found: ['中文(繁体)', '中文(简体)'] },
  ])('finds a language by $by: $query', ({ query, found }) => {
    expect(findLanguages(query, spokenLanguages.get()).map(({ name }) => name)).toEqual(found);
  });

  it.each([
    { by: 'its English name', query: 'KOREAN', found: ['Korean (South Korea)'] },
    { by: 'an English alias', query: 'cantonese', found: ['Chinese (Hong Kong)'] },
  ])('finds a language by $by, ignoring case: $query', async ({ query, found }) => {
    await texts.use('en');
    expect(findLanguages(query, spokenLanguages.get()).map(({ name }) => name)).toEqual(found);
  });
});
