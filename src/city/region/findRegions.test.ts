/*
 * Checks the region search and the grouping against the real region data, first in Chinese and
 * then in English. The language is global state, so the English block switches it before its tests
 * and restores it afterwards.
 */
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { texts } from '@/app/texts/texts';
import { regionName } from '@/regions/regionName';
import { findRegions, groupRegions, mainland, overseas } from './findRegions';

/**
 * Searches in the same order as the page does, mainland first, so the expected arrays also fix the
 * order of the results.
 */
const find = (text: string) => findRegions(text, [...mainland(), ...overseas()]).map(({ name }) => name);

// The title uses the first two columns, and the third holds the expected names. For 广西壮族自治区, the
// suffix 壮族自治区 is cut off, and 广西 is left to match.
it.each([
  ['its first character', '北', ['北京', '河北', '湖北', '北马里亚纳群岛', '北马其顿']],
  ['its pinyin', 'beijing', ['北京']],
  ['the beginning of its pinyin', 'Bei j', ['北京']],
  ['its code', '392', ['日本']],
  ['its full name', '广西壮族自治区', ['广西']],
  ['its full name', '香港特别行政区', ['香港']],
  ['its full name', '内蒙古自治区', ['内蒙古']],
  ['its full name', '广东省', ['广东']],
  ['its full name', '北京市', ['北京']],
])('the search finds a region by %s: %s', (_, text, names) => {
  expect(find(text)).toEqual(names);
});

it('the search finds no region for an unknown name', () => {
  expect(find('qq')).toEqual([]);
});

// Other regions may match the same two letters, so this test checks for one name instead of the
// whole result.
it('the search finds a region by the initials of its pinyin', () => {
  expect(find('zj')).toContain('浙江');
});

describe('the search for regions in English', () => {
  beforeAll(async () => {
    await texts.use('en');
    // The first call loads the English names.
    await vi.waitFor(() => expect(regionName('日本')).toBe('Japan'));
  });
  afterAll(() => texts.use('zh'));

  it.each([
    ['japan', 'Japan'],
    ['hainan', 'Hainan'],
    ['Bosnia and', 'Bosnia & Herzegovina'],
    ['curacao', 'Curaçao'],
    ["cote d'i", 'Côte d’Ivoire'],
  ])('finds a region by its English name, with or without accents: %s', (text, name) => {
    // The exact match also shows that "and" finds "&", and that a straight apostrophe finds a
    // curly one.
    expect(find(text)).toEqual([name]);
  });

  it('groups regions by the first letter of their English names', () => {
    const groups = groupRegions(overseas());
    expect(groups.get('J')?.map(({ name }) => name)).toEqual(['Jamaica', 'Japan', 'Jordan']);
  });

  it('lists each region once, with an English name', () => {
    const names = overseas().map(({ name }) => name);
    expect(new Set(names).size).toBe(names.length);
    // The character range covers common Chinese characters, so a name left untranslated would show
    // up in this array.
    expect(names.filter((name) => /[一-龥]/.test(name))).toEqual([]);
  });
});
