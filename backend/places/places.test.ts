/*
 * Checks the handling of map places from end to end: the tests call the API through clients of a
 * real test server, and play the reviewer by approving entries directly on that server. One table
 * test covers the lookup of regions and cities. The others share a place that a hook submits for
 * its owner before each test, together with a guest who sees it as another user. The place starts
 * out unapproved, so a test that needs it on the map has to approve it first.
 */
import type { Client } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { Club, PlaceCategory } from '@/api/schema/gen/club/v1/club_pb';
import { Post } from '@/api/schema/gen/feed/v1/feed_pb';
import { ClubStatus, Search } from '@/api/schema/gen/search/v1/search_pb';
import { Online } from '@/api/schema/gen/track/v1/track_pb';
import { TestBackend, type TestUser } from '../testBackend';

const shanghai = { lat: 31.23, lng: 121.47, adminCode: '310000' };

let server: TestBackend;
beforeEach(async () => {
  server = await TestBackend.start();
});
afterEach(() => server.end());

// Region codes are strings, so Sydney's leading zero must survive. The position 0, 0 must give
// empty texts, not the city nearest to that point.
test.each([
  ['Shanghai', { lat: 31.23, lng: 121.47, adminCode: '310000', region: '上海', city: '上海' }],
  ['Shenzhen', { lat: 22.54, lng: 114.06, adminCode: '440000', region: '广东', city: '深圳' }],
  ['Hong Kong', { lat: 22.28, lng: 114.16, adminCode: '344', region: '香港', city: '香港' }],
  ['London', { lat: 51.5, lng: -0.12, adminCode: '826', region: '英国', city: '伦敦' }],
  ['Sydney', { lat: -33.87, lng: 151.2, adminCode: '036', region: '澳大利亚', city: '悉尼' }],
  ['an unknown position', { lat: 0, lng: 0, adminCode: '', region: '', city: '' }],
])('the server finds the right city and region for %s', async (_, { lat, lng, adminCode, region, city }) => {
  const online = server.client(Online, server.createUser().token);
  expect(await online.getAdminCodeByGeo({ lat, lng })).toMatchObject({ adminCode, name: region });
  expect(await online.getCityByGeo({ lat, lng })).toMatchObject({ cityName: city });
});

describe('a place that a user has created', () => {
  // Omitted fields reach the server as empty defaults. Sending this form again therefore counts as
  // unchanged, and a test overrides just the field that it wants to change.
  const form = { name: 'Bar', placeCategory: PlaceCategory.BAR, lat: shanghai.lat, lng: shanghai.lng };
  let ownersClient: Client<typeof Club>;
  let guest: TestUser;
  let clubId: number;
  beforeEach(async () => {
    ownersClient = clientFor(server.createUser());
    guest = server.createUser();
    await ownersClient.applyClub(form);
    // The response of `applyClub` is empty, so the id comes from the store, where this is the only
    // place.
    clubId = [...server.backend.places.all.values()][0]!.id;
  });

  const clientFor = ({ token }: { token: string }) => server.client(Club, token);
  /** Approves the new place, or its owner's changes. */
  const approvePlace = () => server.approve('place', clubId);
  const detailFor = (client: Client<typeof Club>) => client.getClubDetail({ clubId });
  const placesFoundByGuest = async () => {
    const request = { adminCode: shanghai.adminCode, page: 1, pageSize: 5 };
    const { list } = await server.client(Search, guest.token).queryClubByCodeAndGeo(request);
    return list.map(({ name }) => name);
  };

  test('can be found by other users only after its approval', async () => {
    expect(await placesFoundByGuest()).toEqual([]);
    approvePlace();
    expect(await placesFoundByGuest()).toEqual(['Bar']);
  });

  // `create` ignores the status when it looks for the same place, so it returns the approved one,
  // and `applyClub` submits only places that still have the status FIRST_APPLY.
  test('isn’t added again if the app repeats the request after the approval', async () => {
    approvePlace();
    await ownersClient.applyClub(form);
    expect(server.backend.places.all.size).toBe(1);
    expect(server.backend.reviews.list()).toEqual([]);
  });

  // Even the owner gets the neutral name, because the link is meant for people outside the app.
  test('has a shareable link that doesn’t show the place’s name until the place is approved', async () => {
    expect((await ownersClient.shareClub({ clubId })).subject).toBe('Quon');
    approvePlace();
    expect((await ownersClient.shareClub({ clubId })).subject).toBe('Bar');
  });

  test('isn’t shown on posts before its approval', async () => {
    // A modified app could send the id of any place.
    const { postId } = await server.client(Post, guest.token).publish({ content: '?', clubId });
    // Reads the same post each time, so the approval must also affect posts that were published
    // before it.
    const placeInPost = async () =>
      (await server.client(Post, guest.token).getDetail({ postId })).clubInfo?.name;
    expect(await placeInPost()).toBeUndefined();
    approvePlace();
    expect(await placeInPost()).toBe('Bar');
  });

  test('can’t have angle brackets in its name, because notifications treat them as markup', async () => {
    await ownersClient.updateClub({ ...form, clubId, name: '<b>Bar' });
    expect((await detailFor(ownersClient)).name).toBe('bBar');
  });

  test('keeps its old name for other users until the new name is approved', async () => {
    approvePlace();
    await ownersClient.updateClub({ ...form, clubId, name: 'New name' });
    expect(await detailFor(ownersClient)).toMatchObject({
      name: 'New name',
      status: ClubStatus.UPDATE_AUDITING,
    });
    expect(await placesFoundByGuest()).toEqual(['Bar']);
    expect(await ownersClient.shareClub({ clubId })).toMatchObject({ subject: 'Bar' });
    approvePlace();
    expect(await placesFoundByGuest()).toEqual(['New name']);
  });

  // The table holds functions because it is built before the hooks run, when `ownersClient` and
  // `guest` are still unassigned.
  test.each<[string, () => Client<typeof Club>]>([
    ['its owner', () => ownersClient],
    ['another user', () => clientFor(guest)],
  ])('isn’t reviewed again if %s saves it without changes', async (_, getClient) => {
    approvePlace();
    const client = getClient();
    await client.updateClub({ ...form, clubId });
    expect(server.backend.reviews.list()).toEqual([]);
    expect(await detailFor(client)).toMatchObject({ status: ClubStatus.NORMAL });
  });

  // Differs from the stored place only in the description, so the correction contains nothing
  // else.
  const suggestCorrection = () =>
    clientFor(guest).updateClub({ ...form, clubId, description: 'Closed on Mondays' });

  test('tells another user that the correction they suggested is still under review', async () => {
    approvePlace();
    await suggestCorrection();
    expect(await detailFor(clientFor(guest))).toMatchObject({
      description: '',
      status: ClubStatus.UPDATE_AUDITING,
    });
  });

  // Must have the same format as `correctionId` in the club service: the place's id, a space, and
  // the id of the user who suggested the correction.
  const approveCorrection = () => server.approve('correction', `${clubId} ${guest.id}`);
  test.each([
    ['its owner’s changes first', [approvePlace, approveCorrection]],
    ['another user’s correction first', [approveCorrection, approvePlace]],
  ])('gets all changes if a reviewer approves %s', async (_, approvals) => {
    approvePlace();
    await suggestCorrection();
    await ownersClient.updateClub({ ...form, clubId, name: 'New name' });
    // Works in both orders because each change holds only its own field. If the correction held
    // the whole form, approving it last would turn "New name" back into "Bar".
    for (const approve of approvals) approve();
    // The guest would still get UPDATE_AUDITING if their correction were left in the collection,
    // so NORMAL also shows that it is gone.
    expect(await detailFor(clientFor(guest))).toMatchObject({
      name: 'New name',
      description: 'Closed on Mondays',
      status: ClubStatus.NORMAL,
    });
  });
});
