import { create } from '@bufbuild/protobuf';
import { expect, test } from 'vitest';
import { GetProfileReplySchema } from '@/api/schema/gen/user/v1/user_pb';
import { startTestApp } from '@/start/startTestApp';
import { FilterController } from './filter/FilterController';
import {
  filterFromJson,
  filterToJson,
  findsSamePeople,
  isSameFilter,
  makeDefaultFilter,
  toRequestFields,
} from './UserFilter';

const pinOwner = create(GetProfileReplySchema, { shadowCount: 5 });
const vip = create(GetProfileReplySchema, { vipLevel: 1 });
const guest = create(GetProfileReplySchema, { shadowCount: 4, isVerified: true });

test('restores a stored filter, and rejects one with fields of the wrong type', () => {
  const filter = { ...makeDefaultFilter(), isOpen: true, lookFor: [2, 5], ageMin: undefined };
  const stored = filterToJson(filter);
  expect(stored).toMatchObject({ is_open: true, look_for: [2, 5], age_min: null, height_max: 240 });
  expect(filterFromJson(JSON.parse(JSON.stringify(stored)))).toEqual(filter);
  expect(filterFromJson({})).toMatchObject({ isOpen: false, ageMin: undefined, roles: undefined });
  expect(filterFromJson({ age_min: '18' })).toBeUndefined();
  expect(filterFromJson({ roles: 3 })).toBeUndefined();
});

test('doesn’t count another layout as a filter that finds other people', () => {
  const filter = makeDefaultFilter();
  expect(findsSamePeople(filter, { ...filter, isList: true })).toBe(true);
  expect(isSameFilter(filter, { ...filter, isList: true })).toBe(false);
  expect(findsSamePeople(filter, { ...filter, roles: [] })).toBe(false);
});

test('lets only members and users with 5 pins search for people who aren’t active now', () => {
  expect(toRequestFields(makeDefaultFilter(), guest)).toEqual({ isActive: true });
  expect(toRequestFields(makeDefaultFilter(), pinOwner)).toEqual({ isActive: undefined });
  const filter = { ...makeDefaultFilter(), isOpen: true, roles: [3, 99], constellation: ['leo'] };
  expect(toRequestFields(filter, guest)).toMatchObject({ isActive: true, role: [3] });
  expect(toRequestFields(filter, pinOwner)).toMatchObject({ isActive: false });
});

test('ignores members’ criteria after the membership has ended, and lets the user turn them off', async () => {
  const filter = {
    ...makeDefaultFilter(),
    isOpen: true,
    isVip: true,
    ageMax: 30,
    constellation: ['leo', 'yak'],
  };
  expect(toRequestFields(filter, vip)).toMatchObject({ isVip: true, ageMax: 30, zodiac: ['leo'] });
  const remaining = toRequestFields(filter, guest);
  expect(remaining).toMatchObject({ ageMax: 30 });
  expect([remaining.isVip, remaining.zodiac]).toEqual([undefined, undefined]);

  const { services } = await startTestApp();
  const editor = new FilterController(services, filter);
  editor.setSwitch('isVip', false);
  editor.toggle('constellation', 'leo');
  editor.toggle('mbti', 3);
  expect(editor.edited).toMatchObject({ isVip: false, constellation: ['yak'], mbti: undefined });
});

test('sends both bounds of a limited range, and none of an unlimited one', () => {
  const criteria = toRequestFields({ ...makeDefaultFilter(), isOpen: true, heightMin: 170 }, pinOwner);
  expect(criteria).toMatchObject({ heightMin: 170, heightMax: 240 });
  expect(criteria).not.toHaveProperty('weightMin');
});
