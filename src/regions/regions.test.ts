import { describe, expect, it, vi } from 'vitest';
import type { Area } from '@/api/schema/gen/system/v1/system_pb';
import { texts } from '@/app/texts/texts';
import {
  domesticCityCodes,
  groupCityCodesByInitial,
  internationalCityCodes,
  regionIndexLetter,
} from './cityCodes';
import { loadWorldRegions } from './loadWorldRegions';
import { regionName } from './regionName';

describe('loadWorldRegions', () => {
  it('returns all countries with their provinces and cities, without duplicates', async () => {
    const countries = await loadWorldRegions();
    const provinces = countries.flatMap(({ children }) => children.filter(({ type }) => type === 2));
    const cities = [...countries, ...provinces].flatMap(({ children }) =>
      children.filter(({ type }) => type === 3),
    );
    expect([countries.length, provinces.length, cities.length]).toEqual([240, 128, 3679]);
    expect([countries[0]!.code, countries.at(-1)!.code]).toEqual(['ALB', '1']);

    const isValid = ({ children, type }: Area): boolean =>
      new Set(children.map(({ type }) => type)).size <= 1 &&
      new Set(children.map(({ code }) => code)).size === children.length &&
      new Set(children.map(({ name }) => name)).size === children.length &&
      children.every((child) => child.type > type && isValid(child));
    expect(countries.filter((country) => !isValid(country))).toEqual([]);
  });

  it('returns a new tree for each call', async () => {
    const [first] = await loadWorldRegions();
    first!.children.length = 0;
    expect((await loadWorldRegions())[0]!.children).toHaveLength(12);
  });
});

describe('the regions of the City tab', () => {
  it('have codes with all leading and trailing zeros', () => {
    const [domestic, international] = [domesticCityCodes(), internationalCityCodes()];
    expect([domestic.length, international.length]).toEqual([31, 232]);
    expect(domestic.at(-1)).toMatchObject({ name: '新疆', adminCode: '650000' });
    expect(international[3]).toMatchObject({ name: '阿富汗', adminCode: '004' });
    expect(international.at(-1)).toMatchObject({ name: '赞比亚', adminCode: '894' });
  });

  it('are grouped by the first letter of their pinyin', () => {
    const groups = [...groupCityCodesByInitial(domesticCityCodes())];
    expect(groups.map(([letter, codes]) => `${letter} ${codes.map(({ name }) => name).join(' ')}`)).toEqual([
      'A 安徽',
      'B 北京',
      'C 重庆',
      'F 福建',
      'G 广东 广西 贵州 甘肃',
      'H 河北 黑龙江 河南 湖北 湖南 海南',
      'J 吉林 江苏 江西',
      'L 辽宁',
      'N 内蒙古 宁夏',
      'Q 青海',
      'S 山西 上海 山东 四川 陕西',
      'T 天津',
      'X 西藏 新疆',
      'Y 云南',
      'Z 浙江',
    ]);
    expect(['', 'a', 'é', '1', '〇'].map(regionIndexLetter)).toEqual(['#', 'A', 'E', '1', '〇']);
    expect(['日本', '卢森堡', '马耳他', '瑞典', '塞舌尔'].map(regionIndexLetter).join('')).toBe('RLMRS');
  });
});

it('translates the names of all regions into English, without duplicates among neighbours', async () => {
  expect(regionName('杭州')).toBe('杭州');
  await texts.use('en');
  regionName('杭州');
  await vi.waitFor(() => expect(regionName('杭州')).toBe('Hangzhou'), 15_000);
  const problems: string[] = [];
  const check = (areas: readonly Area[]) => {
    const chineseNames = new Map<string, string>();
    for (const { name, code, children } of areas) {
      const english = regionName(name, code);
      if (/[一-龥]/.test(english) || chineseNames.has(english)) {
        problems.push(`${english}: ${name}, ${chineseNames.get(english)}`);
      }
      chineseNames.set(english, name);
      check(children);
    }
  };
  check(await loadWorldRegions());
  expect(problems).toEqual([]);
  const homonyms = [
    '海南/46',
    '海南/25',
    '圣保罗/SP',
    '圣保罗/STP',
    '诺福克/ORF',
    '北海/5',
    '北海/BWH',
    '火星/1',
  ];
  expect(homonyms.map((place) => regionName(...(place.split('/') as [string, string])))).toEqual([
    'Hainan',
    'Hainan Prefecture',
    'São Paulo',
    'Saint Paul',
    'Norfolk',
    'Beihai',
    'Butterworth',
    '火星',
  ]);
  await texts.use('zh');
});
