/*
 * Checks which fields a stored filter and a user's profile together produce for a search of people
 * nearby. The three profiles sit on either side of the membership and pin limits, so the same
 * filter gives different results for them. One case instead edits the filter in a
 * `FilterController`, to see which changes a user without a membership can still make.
 */
import { create } from '@bufbuild/protobuf';
import { describe, expect, it } from 'vitest';
import { GetProfileReplySchema } from '@/api/schema/gen/user/v1/user_pb';
import { startTestApp } from '@/test/startTestApp';
import { FilterController } from './filter/FilterController';
import { toRequestFields } from './nearbySearch';
import { makeDefaultFilter } from './UserFilter';

/**
 * Reaches the limit of 5 pins exactly, without a membership, so the wider search comes from the
 * pins alone.
 */
const pinOwner = create(GetProfileReplySchema, { shadowCount: 5 });
const vip = create(GetProfileReplySchema, { vipLevel: 1 });
/**
 * One pin short of the limit. Being verified doesn't lift the restriction to active people.
 */
const guest = create(GetProfileReplySchema, { shadowCount: 4, isVerified: true });

// `toEqual` treats an undefined field like a missing one, so `isActive: undefined` stands for no
// restriction.
it.each([
  ['members find everybody nearby', vip, { isActive: undefined }],
  ['users with 5 map pins find everybody nearby', pinOwner, { isActive: undefined }],
  ['all other users find only people who are active now', guest, { isActive: true }],
])('without a filter, %s', (_, user, expected) => {
  expect(toRequestFields(makeDefaultFilter(), user)).toEqual(expected);
});

it('users who have neither a membership nor 5 map pins can’t filter for inactive people', () => {
  const filter = { ...makeDefaultFilter(), isOpen: true, isOnline: false };
  // The filter asks for `isOnline: false`, but `true || false` keeps the restriction for this
  // user.
  expect(toRequestFields(filter, guest)).toMatchObject({ isActive: true });
  expect(toRequestFields(filter, pinOwner)).toMatchObject({ isActive: false });
});

it('the search for people nearby ignores unknown values in the stored filter', () => {
  const filter = { ...makeDefaultFilter(), isOpen: true, roles: [3, 99] };
  expect(toRequestFields(filter, guest)).toMatchObject({ role: [3] });
});

describe('members-only filter options after the end of a membership', () => {
  const filter = { ...makeDefaultFilter(), isOpen: true, isVip: true, ageMax: 30, constellation: ['leo'] };

  it('don’t affect the search', () => {
    expect(toRequestFields(filter, vip)).toMatchObject({ isVip: true, ageMax: 30, zodiac: ['leo'] });
    const remaining = toRequestFields(filter, guest);
    // Age isn't reserved for members, so this limit outlives the membership.
    expect(remaining.ageMax).toBe(30);
    expect(remaining.isVip).toBeUndefined();
    expect(remaining.zodiac).toBeUndefined();
  });

  it('can be turned off, but not on', async () => {
    const { services } = await startTestApp();
    const editor = new FilterController(services, filter);
    editor.setSwitch('isVip', false);
    editor.toggle('constellation', 'leo');
    editor.toggle('mbti', 3);
    expect(editor.edited).toMatchObject({ isVip: false, constellation: [] });
    expect(editor.edited.mbti).toBeUndefined();
  });
});

it('the search for people nearby isn’t limited by body weight unless the user sets a limit', () => {
  const criteria = toRequestFields({ ...makeDefaultFilter(), isOpen: true, heightMin: 170 }, pinOwner);
  // The range is sent as a pair: the missing maximum is filled with the upper limit, 240.
  expect(criteria).toMatchObject({ heightMin: 170, heightMax: 240 });
  expect(criteria).not.toHaveProperty('weightMin');
});
