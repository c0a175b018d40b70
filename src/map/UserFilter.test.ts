import type { JsonObject } from '@bufbuild/protobuf';
import { expect, it } from 'vitest';
import { filterFromJson, filterToJson, findsSamePeople, isSameFilter, makeDefaultFilter } from './UserFilter';

it('stores a filter as JSON and restores it', () => {
  const filter = { ...makeDefaultFilter(), isOpen: true, lookFor: [2, 5], ageMin: undefined };
  const stored = filterToJson(filter);
  expect(stored).toMatchObject({ is_open: true, look_for: [2, 5], age_min: null, height_max: 240 });
  expect(filterFromJson(JSON.parse(JSON.stringify(stored)))).toEqual(filter);
});

it('restores a stored filter with missing fields', () => {
  expect(filterFromJson({})).toMatchObject({ isOpen: false, ageMin: undefined, roles: undefined });
});

const damagedFilters: JsonObject[] = [{ age_min: '18' }, { roles: 3 }];

it.each(damagedFilters)('ignores a stored filter with a wrong type: %o', (stored) => {
  expect(filterFromJson(stored)).toBeUndefined();
});

it('findsSamePeople ignores whether a filter shows people as a list or a grid', () => {
  const filter = makeDefaultFilter();
  expect(findsSamePeople(filter, { ...filter, isList: true })).toBe(true);
  expect(isSameFilter(filter, { ...filter, isList: true })).toBe(false);
  expect(findsSamePeople(filter, { ...filter, roles: [] })).toBe(false);
});
