/*
 * Tests how a people filter is converted to its stored form and back, and how two filters are
 * compared. Both comparisons use the stored form, so they depend on the conversion.
 */
import type { JsonObject } from '@bufbuild/protobuf';
import { expect, it } from 'vitest';
import { filterFromJson, filterToJson, findsSamePeople, isSameFilter, makeDefaultFilter } from './UserFilter';

it('a filter for people can be stored and restored', () => {
  const filter = { ...makeDefaultFilter(), isOpen: true, lookFor: [2, 5], ageMin: undefined };
  const stored = filterToJson(filter);
  expect(stored).toMatchObject({ is_open: true, look_for: [2, 5], age_min: null, height_max: 240 });
  // A null is read back as undefined, which `toEqual` treats like a missing field.
  expect(filterFromJson(JSON.parse(JSON.stringify(stored)))).toEqual(filter);
});

it('missing fields in a stored filter get default values', () => {
  expect(filterFromJson({})).toMatchObject({ isOpen: false, ageMin: undefined, roles: undefined });
});

/**
 * A string where a number belongs, and a number where a list belongs.
 */
const damagedFilters: JsonObject[] = [{ age_min: '18' }, { roles: 3 }];

it.each(damagedFilters)('a damaged stored filter is ignored: %o', (stored) => {
  expect(filterFromJson(stored)).toBeUndefined();
});

it('switching between list and grid layout doesn’t change which people a filter finds', () => {
  const filter = makeDefaultFilter();
  expect(findsSamePeople(filter, { ...filter, isList: true })).toBe(true);
  expect(isSameFilter(filter, { ...filter, isList: true })).toBe(false);
  // An empty list is stored as [], a missing one as null.
  expect(findsSamePeople(filter, { ...filter, roles: [] })).toBe(false);
});
