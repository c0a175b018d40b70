import { expect, it, vi } from 'vitest';
import { texts } from '@/app/texts/texts';
import { regionName } from '@/regions/regionName';
import { findRegions, groupRegions, mainland, overseas } from './findRegions';

const find = (text: string) => findRegions(text, [...mainland(), ...overseas()]).map(({ name }) => name);

it('finds regions by name, pinyin, initials and code', () => {
  expect(find('北')).toEqual(['北京', '河北', '湖北', '北马里亚纳群岛', '北马其顿']);
  expect([find('Bei j'), find('beijing'), find('guangdong')]).toEqual([['北京'], ['北京'], ['广东']]);
  expect(find('zj')).toContain('浙江');
  expect(find('392')).toEqual(['日本']);
  expect(find('qq')).toEqual([]);
  const fullNames = ['北京市', '广东省', '广西壮族自治区', '内蒙古自治区', '香港特别行政区'].map(find);
  expect(fullNames.flat()).toEqual(['北京', '广东', '广西', '内蒙古', '香港']);
});

it('finds and groups regions by their English names, each once, when the app is in English', async () => {
  await texts.use('en');
  regionName('日本');
  await vi.waitFor(() => expect(find('japan')).toEqual(['Japan']), 15_000);
  const found = ['hainan', 'Bosnia and', 'curacao', "cote d'i"].map(find);
  expect(found).toEqual([['Hainan'], ['Bosnia & Herzegovina'], ['Curaçao'], ['Côte d’Ivoire']]);
  const groups = groupRegions(overseas());
  expect(groups.get('J')?.map(({ name }) => name)).toEqual(['Jamaica', 'Japan', 'Jordan']);
  const names = overseas().map(({ name }) => name);
  expect([new Set(names).size, names.filter((name) => /[一-龥]/.test(name))]).toEqual([names.length, []]);
  await texts.use('zh');
});
