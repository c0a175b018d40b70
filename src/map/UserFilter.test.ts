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
  makeFilter,
  toRequestFields,
} from './UserFilter';

const member = create(GetProfileReplySchema, { shadowCount: 5 });
const vip = create(GetProfileReplySchema, { vipLevel: 1 });
const guest = create(GetProfileReplySchema, { shadowCount: 4, isVerified: true });

test('a kept filter comes back as it was, and one that somebody else wrote doesn’t', () => {
  const filter = { ...makeFilter(), isOpen: true, lookFor: [2, 5], ageMin: undefined };
  const stored = filterToJson(filter);
  expect(stored).toMatchObject({ is_open: true, look_for: [2, 5], age_min: null, height_max: 240 });
  expect(filterFromJson(JSON.parse(JSON.stringify(stored)))).toEqual(filter);
  expect(filterFromJson({})).toMatchObject({ isOpen: false, ageMin: undefined, roles: undefined });
  expect(filterFromJson({ age_min: '18' })).toBeUndefined();
  expect(filterFromJson({ roles: 3 })).toBeUndefined();
});

test('another layout finds the same people', () => {
  const filter = makeFilter();
  expect(findsSamePeople(filter, { ...filter, isList: true })).toBe(true);
  expect(isSameFilter(filter, { ...filter, isList: true })).toBe(false);
  expect(findsSamePeople(filter, { ...filter, roles: [] })).toBe(false);
});

test('only members look beyond those who are here now', () => {
  expect(toRequestFields(makeFilter(), guest)).toEqual({ isActive: true });
  expect(toRequestFields(makeFilter(), member)).toEqual({ isActive: undefined });
  const filter = { ...makeFilter(), isOpen: true, roles: [3, 99], constellation: ['leo'] };
  expect(toRequestFields(filter, guest)).toMatchObject({ isActive: true, role: [3] });
  expect(toRequestFields(filter, member)).toMatchObject({ isActive: false });
});

test('what only members may ask for ends with the membership, and can be taken back without one', async () => {
  const filter = { ...makeFilter(), isOpen: true, isVip: true, ageMax: 30, constellation: ['leo', 'yak'] };
  expect(toRequestFields(filter, vip)).toMatchObject({ isVip: true, ageMax: 30, zodiac: ['leo'] });
  const left = toRequestFields(filter, guest);
  expect(left).toMatchObject({ ageMax: 30 });
  expect([left.isVip, left.zodiac]).toEqual([undefined, undefined]);

  const { services } = await startTestApp();
  const page = new FilterController(services, filter);
  page.turn('isVip', false);
  page.toggle('constellation', 'leo');
  page.toggle('mbti', 3);
  expect(page.edited).toMatchObject({ isVip: false, constellation: ['yak'], mbti: undefined });
});

test('a range without limit is none; with one limit it has both ends', () => {
  const criteria = toRequestFields({ ...makeFilter(), isOpen: true, heightMin: 170 }, member);
  expect(criteria).toMatchObject({ heightMin: 170, heightMax: 240 });
  expect(criteria).not.toHaveProperty('weightMin');
});
