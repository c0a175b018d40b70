import { afterEach, expect, it } from 'vitest';
import { texts } from '@/app/texts/texts';
import { findLanguages, spokenLanguages } from './languages';

afterEach(() => texts.use('zh'));

it.each([
  ['zh', ' 韩语 ', '朝鲜语'],
  ['zh', '普通话', '中文(简体)'],
  ['zh', '国语', '中文(繁体), 中文(简体)'],
  ['zh', '粤语', '中文(香港)'],
  ['zh', '日', '日语'],
  ['zh', '韩文', '朝鲜语'],
  ['zh', '印尼文', '印度尼西亚语'],
  ['zh', '英文(英', '英语(英国)'],
  ['en', 'cantonese', 'Chinese (Hong Kong)'],
  ['en', 'KOREAN', 'Korean (South Korea)'],
] as const)('in %s, whoever looks for "%s" finds %s', async (language, text, name) => {
  await texts.use(language);
  expect(
    findLanguages(text, spokenLanguages())
      .map((found) => found.name)
      .join(', '),
  ).toBe(name);
});
