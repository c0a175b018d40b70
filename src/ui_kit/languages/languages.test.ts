import { afterEach, expect, it } from 'vitest';
import { texts } from '@/app/texts/texts';
import { findLanguages, spokenLanguages } from './languages';

afterEach(() => texts.use('zh'));

it.each([
  ['part of its name', 'zh', '日', ['日语']],
  ['part of a name with brackets', 'zh', '英文(英', ['英语(英国)']],
  ['its name in another case', 'en', 'KOREAN', ['Korean (South Korea)']],
  ['an alias', 'zh', '粤语', ['中文(香港)']],
  ['one of several aliases', 'zh', '普通话', ['中文(简体)']],
  ['an alias between spaces', 'zh', ' 韩语 ', ['朝鲜语']],
  ['an alias in another case', 'en', 'cantonese', ['Chinese (Hong Kong)']],
  [
    'an alias that starts with the query, not one that contains it',
    'zh',
    '国语',
    ['中文(繁体)', '中文(简体)'],
  ],
  ['an alias with 文 in place of 语', 'zh', '韩文', ['朝鲜语']],
  ['an alias with 文 in place of 语', 'zh', '印尼文', ['印度尼西亚语']],
] as const)('the language search finds a language by %s (%s: "%s")', async (_, appLanguage, query, names) => {
  await texts.use(appLanguage);
  const found = findLanguages(query, spokenLanguages.get());
  expect(found.map(({ name }) => name)).toEqual(names);
});
