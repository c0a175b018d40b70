/*
 * Checks `mergePlaceVersions` with a table of edits, in which both sides start from the same base
 * place.
 */
import { create } from '@bufbuild/protobuf';
import { expect, it } from 'vitest';
import { ApplyClubReqSchema } from '@/api/schema/gen/club/v1/club_pb';
import { mergePlaceVersions } from './mergePlaceVersions';

const base = create(ApplyClubReqSchema, {
  name: '月下酒窖',
  description: '四十个座位',
  contactExtra: [{ type: '微博', id: 'moon' }],
  locationAddress: '梧桐里23号',
  lat: 30.2,
  lng: 120.1,
});

// Each case lists only what differs from `base`. In the third one, the user's new address also
// keeps the base position 30.2, 120.1, although others have moved the place to 30.9, 120.9.
it.each([
  [
    'combines changes of different fields',
    {
      mine: { description: '五十个座位' },
      theirs: { name: '月上酒窖', contactExtra: [] },
      merged: { description: '五十个座位', name: '月上酒窖', contactExtra: [] },
    },
  ],
  [
    'keeps the user’s own change if others have changed the same field',
    { mine: { description: '' }, theirs: { description: '六十个座位' }, merged: { description: '' } },
  ],
  [
    'doesn’t combine the user’s address with a position that others have changed',
    {
      mine: { locationAddress: '梧桐里23号，二楼' },
      theirs: { lat: 30.9, lng: 120.9, locationAddress: '河边路5号' },
      merged: { locationAddress: '梧桐里23号，二楼' },
    },
  ],
  [
    'takes the whole location from others if the user hasn’t changed it',
    {
      mine: { name: '月上酒窖' },
      theirs: { lat: 30.9, locationAddress: '河边路5号' },
      merged: { name: '月上酒窖', lat: 30.9, locationAddress: '河边路5号' },
    },
  ],
])('mergePlaceVersions %s', (_, { mine, theirs, merged }) => {
  // Fills the partial edits up to whole versions, because the merge finds changes by comparing
  // fields with `base`.
  const versions = { base, mine: { ...base, ...mine }, theirs: { ...base, ...theirs } };
  expect(mergePlaceVersions(versions)).toEqual({ ...base, ...merged });
});
