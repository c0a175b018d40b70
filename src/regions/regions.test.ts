/*
 * Checks the region data together with the functions that read it: the tree of all countries, the
 * two tables of city codes with their index letters, and the translated names. Most tests run on
 * the real data, so they also fail if an edit of a table loses, duplicates or fails to translate
 * an entry. The language is state shared by the whole app. The last group therefore switches it to
 * English before its tests and back to Chinese afterwards.
 */
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import type { Area } from '@/api/schema/gen/system/v1/system_pb';
import { texts } from '@/app/texts/texts';
import {
  domesticCityCodes,
  groupCityCodesByInitial,
  internationalCityCodes,
  regionIndexLetter,
} from './cityCodes';
import { loadCountries } from './loadCountries';
import { regionName } from './regionName';

describe('the list of all regions in the world', () => {
  it('contains all countries with their provinces and cities, without duplicates', async () => {
    const countries = await loadCountries();
    const provinces = countries.flatMap(({ children }) => children.filter(({ type }) => type === 2));
    // A city can be directly under a country or under one of its provinces, so both levels are
    // searched.
    const cities = [...countries, ...provinces].flatMap(({ children }) =>
      children.filter(({ type }) => type === 3),
    );
    const counts = { countries: countries.length, provinces: provinces.length, cities: cities.length };
    // Exact numbers reveal an entry that was lost or added by accident. They must be updated when
    // the data changes on purpose.
    expect(counts).toEqual({ countries: 240, provinces: 128, cities: 3679 });
    expect(countries[0]!.code).toBe('ALB');
    expect(countries.at(-1)!.code).toBe('1');

    const areUnique = (values: string[]) => new Set(values).size === values.length;
    /** Whether the areas at each level have the same type, and each code and name occurs only once. */
    const isValid = ({ children, type }: Area): boolean =>
      children.every((child) => child.type === children[0]!.type && child.type > type && isValid(child)) &&
      areUnique(children.map(({ code }) => code)) &&
      areUnique(children.map(({ name }) => name));
    // Filtering makes a failure print the invalid countries instead of just false. An area without
    // children is valid, because `every` is true for an empty array.
    expect(countries.filter((country) => !isValid(country))).toEqual([]);
  });

  it('stays complete even if a caller modifies the returned array', async () => {
    const [first] = await loadCountries();
    // Empties the array inside the returned tree. If calls shared one tree, the next call would
    // find no children here instead of 12.
    first!.children.length = 0;
    expect((await loadCountries())[0]!.children).toHaveLength(12);
  });
});

describe('the regions of the City tab', () => {
  it('keep the leading and trailing zeros of their codes', () => {
    const domestic = domesticCityCodes();
    expect(domestic).toHaveLength(31);
    expect(domestic.at(-1)).toMatchObject({ name: '新疆', adminCode: '650000' });

    const international = internationalCityCodes();
    // This counts entries, not codes, so a region listed under two names counts twice.
    expect(international).toHaveLength(232);
    // The fourth entry is the first one whose code starts with a zero.
    expect(international[3]).toMatchObject({ name: '阿富汗', adminCode: '004' });
    expect(international.at(-1)).toMatchObject({ name: '赞比亚', adminCode: '894' });
  });

  it('are grouped by the first letter of their name in pinyin', () => {
    const groups = groupCityCodesByInitial(domesticCityCodes());
    // Joining the names also checks the order within a letter, which must be that of the table.
    const namesByLetter = [...groups].map(([letter, codes]) => [
      letter,
      codes.map(({ name }) => name).join(' '),
    ]);
    expect(Object.fromEntries(namesByLetter)).toEqual({
      A: '安徽',
      B: '北京',
      C: '重庆',
      F: '福建',
      G: '广东 广西 贵州 甘肃',
      H: '河北 黑龙江 河南 湖北 湖南 海南',
      J: '吉林 江苏 江西',
      L: '辽宁',
      N: '内蒙古 宁夏',
      Q: '青海',
      S: '山西 上海 山东 四川 陕西',
      T: '天津',
      X: '西藏 新疆',
      Y: '云南',
      Z: '浙江',
    });
    // `toEqual` ignores the order of an object's keys, so the order of the letters needs its own
    // check.
    expect([...groups.keys()]).toEqual([...groups.keys()].toSorted());
  });

  // The cases cover both ways to find a letter: '〇' is outside the range of Chinese characters and
  // stands for itself, while 日 is placed by its sound under R.
  it.each([
    ['', '#'],
    ['a', 'A'],
    ['é', 'E'],
    ['1', '1'],
    ['〇', '〇'],
    ['日本', 'R'],
    ['卢森堡', 'L'],
    ['马耳他', 'M'],
    ['瑞典', 'R'],
    ['塞舌尔', 'S'],
  ])('list the name "%s" under %s', (name, letter) => {
    expect(regionIndexLetter(name)).toBe(letter);
  });
});

describe('the name of a region', () => {
  beforeAll(async () => {
    await texts.use('en');
    // The first call only starts to load the English names.
    await vi.waitFor(() => expect(regionName('杭州')).toBe('Hangzhou'));
  });
  // The language outlives this group, so it is set back for whatever runs next.
  afterAll(() => texts.use('zh'));

  it('is translated into English, and is unique within the country or province', async () => {
    const problems: string[] = [];
    // Each call has its own map, so a name must be unique only among its siblings. Two provinces
    // may each have a city with the same English name.
    const check = (areas: readonly Area[]) => {
      const chineseNames = new Map<string, string>();
      for (const { name, code, children } of areas) {
        const english = regionName(name, code);
        // A remaining Chinese character means that the translation is missing. A name already in
        // the map means that two siblings would look the same.
        if (/[一-龥]/.test(english) || chineseNames.has(english)) {
          problems.push(`${english}: ${name}, ${chineseNames.get(english)}`);
        }
        // This must come after the check, or each area would be reported as a duplicate of itself.
        chineseNames.set(english, name);
        check(children);
      }
    };
    check(await loadCountries());
    expect(problems).toEqual([]);
  });

  // `regionName` looks for the name with its code before the name alone, so one Chinese name can
  // have several translations.
  it.each([
    ['海南', '46', 'Hainan'],
    ['海南', '25', 'Hainan Prefecture'],
    ['圣保罗', 'SP', 'São Paulo'],
    ['圣保罗', 'STP', 'Saint Paul'],
    ['北海', '5', 'Beihai'],
    ['北海', 'BWH', 'Butterworth'],
    ['诺福克', 'ORF', 'Norfolk'],
  ])('depends on its code if several regions have the same Chinese name: %s, %s', (name, code, english) => {
    expect(regionName(name, code)).toBe(english);
  });

  it('stays in Chinese if the app is in Chinese', async () => {
    await texts.use('zh');
    expect(regionName('杭州')).toBe('杭州');
    // The next test needs the app in English. In Chinese, `regionName` returns any name at once,
    // and that test would pass without looking anything up.
    await texts.use('en');
  });

  it('stays in Chinese if the region has no translation', () => {
    // Neither the name with its code nor the name alone is in the table, so the last fallback
    // returns the name itself.
    expect(regionName('火星', '1')).toBe('火星');
  });
});
