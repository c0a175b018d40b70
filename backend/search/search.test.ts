/*
 * Checks through the API client which users the searches return, in what order, and how much of
 * their position and membership the replies give away. Before each test, a server is started and a
 * searching user is placed at Shanghai's center. Helpers then put other users at known distances,
 * usually by writing to the backend's stores, while user settings and searches go through the API
 * with a user's token. The same rules are checked for the nearby list, the map, name search,
 * hashtag search and city lists.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { Search, SearchRelationship } from '@/api/schema/gen/search/v1/search_pb';
import { Blacklist, Relation } from '@/api/schema/gen/sns/v1/sns_pb';
import {
  AlbumPermission,
  FaceAuthStatus,
  Relationship,
  User,
  UserSetting,
} from '@/api/schema/gen/user/v1/user_pb';
import { type Profile, SERVICE_USER_ID } from '../accounts/users';
import { HOUR } from '../clock';
import type { Position } from '../places/regions';
import { TestBackend, type TestUser } from '../testBackend';

/**
 * This city has no `adminCode`, because the tests only use its coordinates. The two below are also
 * passed to the city queries, which need the code.
 */
const shanghai = { lat: 31.23, lng: 121.47 };
const paris = { lat: 48.86, lng: 2.35, adminCode: '250' };
const berlin = { lat: 52.52, lng: 13.4, adminCode: '276' };
/**
 * The width is 360 degrees, so the map query accepts every longitude, and only its other rules
 * decide who is found.
 */
const wholeWorld = { latMin: -90, latMax: 90, lngMin: -180, lngMax: 180 };
/**
 * This holds for degrees of latitude only. A degree of longitude gets shorter away from the
 * equator, so `createUserAt` moves users north and never east. For example, 3 km is 3 / 111.3 =
 * 0.027 degrees, which gives a latitude of about 31.257.
 */
const KM_PER_DEGREE = 111.3;

/**
 * Both are reassigned before each test, so helpers must read them when they are called and not
 * keep a copy.
 */
let server: TestBackend;
let searcher: TestUser;
beforeEach(async () => {
  server = await TestBackend.start();
  searcher = createUserAt(0);
});
afterEach(() => server.end());

/** Creates a user at this distance to the north of Shanghai's center. */
function createUserAt(km: number, profile: Partial<Profile> = {}): TestUser {
  // The nickname tells the distance, so a test can check an order by names. `profile` is spread
  // after it and can replace it.
  const user = server.createUser();
  const lat = shanghai.lat + km / KM_PER_DEGREE;
  server.backend.users.patchProfile(user.id, { nickname: `${km} km`, ...profile });
  server.backend.users.setPresence(user.id, Date.now(), { ...shanghai, lat });
  return user;
}

/**
 * Call this before `changeSettings` when a test turns on `hiddenLocation` or turns off `showVip`,
 * as the tests below do.
 */
const makeMember = ({ id }: TestUser) =>
  server.backend.memberships.extend(id, { months: 1, level: 1, product: 'gift' });
const changeSettings = ({ token }: TestUser, settings: object) =>
  server.client(UserSetting, token).updateUserSetting(settings);

/**
 * Keeps the order of the list, so comparing the result with `toEqual` also checks the sorting.
 */
const idsOf = (users: { userId: number }[]) => users.map(({ userId }) => userId);

const searchAs = ({ token }: TestUser) => server.client(Search, token);
/**
 * The defaults put the search at Shanghai's center, with a page large enough for all users of a
 * test. `request` comes last, so it can replace the page or the position.
 */
const findNearby = async (request: object = {}) =>
  (await searchAs(searcher).queryNearbyUser({ page: 1, pageSize: 100, ...shanghai, ...request })).list;
const findOnMap = async (request: object = {}) =>
  (await searchAs(searcher).queryMapHome({ ...wholeWorld, ...request })).userList;

describe('the list of nearby users', () => {
  test('is sorted by distance', async () => {
    // The users are created out of order, so a list in order of creation would fail.
    for (const km of [3, 1, 2]) createUserAt(km);
    expect((await findNearby()).map(({ nickname }) => nickname)).toEqual(['1 km', '2 km', '3 km']);
  });

  test('has no gaps or duplicates when it is loaded page by page', async () => {
    for (const km of [1, 2, 3]) createUserAt(km);
    // With three users and two per page, page 1 is full, page 2 has the one that is left, and page
    // 3 must be empty instead of repeating someone.
    const namesOn = async (page: number) =>
      (await findNearby({ page, pageSize: 2 })).map(({ nickname }) => nickname);
    expect(await namesOn(1)).toEqual(['1 km', '2 km']);
    expect(await namesOn(2)).toEqual(['3 km']);
    expect(await namesOn(3)).toEqual([]);
  });

  test('leaves out users who have hidden themselves or blocked the searching user', async () => {
    const visible = createUserAt(1);
    const hidden = createUserAt(2);
    const blocker = createUserAt(3);
    await changeSettings(hidden, { hiddenNearby: true });
    await server.client(Blacklist, blocker.token).add({ sourceId: searcher.id });
    expect(idsOf(await findNearby())).toEqual([visible.id]);
  });

  test('can be filtered by relationship, zodiac sign and height', async () => {
    // Each of the other three users differs from this profile in one value, so the test fails if
    // any of the three filters is ignored. March 25 is in Aries and August 25 isn't, and 170 is
    // below the minimum of 175.
    const wanted = { relationship: Relationship.SINGLE, birthday: '1994-03-25', height: 180 };
    const match = createUserAt(1, wanted);
    createUserAt(2, { ...wanted, relationship: Relationship.IN_DATING });
    createUserAt(3, { ...wanted, birthday: '1994-08-25' });
    createUserAt(4, { ...wanted, height: 170 });
    const filter = { relationship: [SearchRelationship.Single], zodiac: ['aries'], heightMin: 175 };
    expect(idsOf(await findNearby(filter))).toEqual([match.id]);
  });
});

describe('the position of a user', () => {
  test('can’t be pinpointed by searching from many fake locations', async () => {
    const target = createUserAt(4);
    // The order of two users in a list would reveal which of them is nearer.
    const landmark = createUserAt(4.1);
    const moveTo = (lat: number, lng: number) =>
      server.backend.users.setPresence(target.id, Date.now(), { lat, lng });

    const searchFromManyPlaces = async () => {
      const results = [];
      // The searches move along a diagonal in steps of roughly 80 m, past both places where the
      // target will be.
      for (let step = 0; step < 20; step++) {
        const lat = 31.26 + step * 0.0007;
        const lng = 121.46 + step * 0.0009;
        // Filtering keeps the order of the reply, so the comparison at the end covers the ranking
        // of target and landmark as well as their distance labels.
        const nearby = (await findNearby({ lat, lng })).filter(({ userId }) =>
          [target.id, landmark.id].includes(userId),
        );
        // Each strip begins where the previous one ended, so together they sweep the latitudes
        // from 31.26 to 31.274. The strip in which the marker shows up tells its latitude.
        const strip = { latMin: lat, latMax: lat + 0.0007, lngMin: 121, lngMax: 122 };
        const marker = (await findOnMap(strip)).find(({ userId }) => userId === target.id);
        results.push({
          distances: nearby.map(({ userId, distance }) => ({ userId, distance })),
          marker: marker && { lat: marker.lat, lng: marker.lng },
        });
      }
      return results;
    };

    moveTo(31.2642, 121.467);
    const before = await searchFromManyPlaces();
    // Without this check, the test would also pass if the marker never appeared, because two empty
    // results are equal.
    expect(before.filter(({ marker }) => marker)).not.toEqual([]);
    // This moves the target by about 400 m to the north and 400 m to the east. None of the answers
    // may change, or they would reveal the move.
    moveTo(31.2678, 121.4712);
    expect(await searchFromManyPlaces()).toEqual(before);
  });

  test('can be hidden on the map and in lists', async () => {
    const hidden = createUserAt(1);
    const visible = createUserAt(2);
    const { pins } = server.backend;
    // The user gets a pin as well as a position of their own, so the map check below proves that
    // the setting hides both.
    pins.change(hidden.id, pins.add(hidden.id).number, { ...shanghai, valid: true });
    makeMember(hidden);
    await changeSettings(hidden, { hiddenLocation: true });
    expect(idsOf(await findOnMap())).toEqual([visible.id]);
    // The hidden user is nearer, at 1 km against 2 km, but must come last, because their rank
    // would otherwise hint at the distance.
    expect((await findNearby()).at(-1)).toMatchObject({ userId: hidden.id, distance: '' });
  });

  test('is deleted when the user’s phone stops sending it', async () => {
    const other = createUserAt(1);
    expect((await findNearby())[0]).toMatchObject({
      userId: other.id,
      distance: expect.stringMatching(/km$/),
    });
    // The app sends zeros if it has no permission to use the position.
    await server.client(User, other.token, { 'x-lat': '0.0', 'x-lng': '0.0' }).getProfile({});
    // The user stays in the list and loses only the distance. The position is gone from the map
    // too.
    expect((await findNearby())[0]).toMatchObject({ userId: other.id, distance: '' });
    expect(await findOnMap()).toEqual([]);
  });
});

describe('members who hide their VIP badge', () => {
  let shown: TestUser;
  let hidden: TestUser;
  // Runs after the outer `beforeEach`, so the server is already there. The two members differ in
  // the badge setting, apart from their distance.
  beforeEach(async () => {
    [shown, hidden] = [createUserAt(1), createUserAt(2)];
    makeMember(shown);
    makeMember(hidden);
    await changeSettings(hidden, { showVip: false });
  });

  test('don’t appear when other users search for VIP members', async () => {
    // `false` means that the filter is off, not that members are excluded, so both users are
    // found.
    expect(idsOf(await findOnMap({ isVip: false }))).toEqual([shown.id, hidden.id]);
    expect(idsOf(await findOnMap({ isVip: true }))).toEqual([shown.id]);
  });

  test('appear without the badge in a private album’s list of allowed viewers', async () => {
    const album = server.client(AlbumPermission, searcher.token);
    await album.addAllowedUser({ allowedUserId: shown.id });
    await album.addAllowedUser({ allowedUserId: hidden.id });
    const { list } = await album.getAllowedUserList({ size: 20 });
    // Looking up levels by user makes the checks independent of the order of the list.
    const levels = new Map(list.map(({ userId, vipLevel }) => [userId, vipLevel]));
    expect(levels.get(shown.id)).toBe(1);
    expect(levels.get(hidden.id)).toBe(0);
  });
});

/**
 * Wraps two API methods with different replies in functions of the same shape, so that the tests
 * below can run on both.
 */
const nameSearches = [
  [
    'people search',
    async ({ token }: TestUser, keyword: string) =>
      (await server.client(Search, token).searchUserByKeyword({ keyword, page: 1, pageSize: 15 })).list,
  ],
  [
    'mention picker',
    async ({ token }: TestUser, keyword: string) =>
      (await server.client(Relation, token).getMentionList({ keyword, page: 1 })).users,
  ],
] as const;

describe('a search for names', () => {
  test.each(nameSearches)(
    'in the %s finds users by nickname, or by an alias that the searcher has given them',
    async (_, find) => {
      const friend = createUserAt(1, { nickname: '顾夏' });
      // The alias belongs to the searcher alone. The last check searches as another user, who has
      // given no alias and must find nobody.
      server.backend.relations.setRemark(searcher.id, friend.id, '看展 Buddy');
      expect(idsOf(await find(searcher, '顾夏'))).toEqual([friend.id]);
      expect(idsOf(await find(searcher, 'buddy'))).toEqual([friend.id]);
      expect(await find(createUserAt(2), 'buddy')).toEqual([]);
    },
  );

  test.each(nameSearches)('in the %s doesn’t find the accounts of customer support', async (_, find) => {
    const { id } = server.createUser({ id: SERVICE_USER_ID });
    // The nickname contains the keyword, so only a rule about the account itself can keep it out
    // of the results.
    server.backend.users.patchProfile(id, { nickname: '服务消息' });
    expect(await find(searcher, '服务')).toEqual([]);
  });

  // Lowercasing alone isn't enough here: "İ" becomes an "i" followed by a combining dot, "é" keeps
  // its accent, and fullwidth letters stay fullwidth.
  const foldedNames = [
    { nickname: 'İbrahim7', keyword: 'ibrahim7' },
    { nickname: 'Zoé7', keyword: 'ZOE7' },
    { nickname: 'ＬＥＯ２７', keyword: 'leo27' },
  ];
  test.each(foldedNames)(
    'ignores case, accents and character width: $keyword finds $nickname',
    async ({ nickname, keyword }) => {
      const { id } = createUserAt(1, { nickname });
      for (const [search, find] of nameSearches)
        expect(idsOf(await find(searcher, keyword)), search).toEqual([id]);
    },
  );
});

test('the hashtag search finds users by the hashtags in their profiles, ignoring case', async () => {
  const fans = [createUserAt(1, { intro: '#Kayaking' }), createUserAt(2, { intro: 'sea, #kayaking' })];
  // A shorter hashtag must not match, although the wanted one starts with it.
  createUserAt(3, { intro: '#kayak' });
  const { list } = await searchAs(searcher).queryUsersByTags({ tag: 'kayaking', page: 1, pageSize: 20 });
  expect(idsOf(list)).toEqual(fans.map(({ id }) => id));
});

describe('the list of a city’s users', () => {
  function createUserIn(city: Position, hoursSinceOnline = 0): TestUser {
    const user = server.createUser();
    server.backend.users.setPresence(user.id, Date.now() - hoursSinceOnline * HOUR, city);
    return user;
  }

  const usersIn = async ({ adminCode }: { adminCode: string }) =>
    idsOf((await searchAs(searcher).queryUserByCode({ adminCode, pageSize: 20 })).list);
  const onlineUsersIn = async ({ adminCode }: { adminCode: string }) =>
    idsOf((await searchAs(searcher).queryActiveUserByCode({ adminCode })).list);

  test('starts with the users who were online most recently', async () => {
    // Neither user counts as online, not even after one hour, so the city list has both and the
    // list of online users is empty.
    const early = createUserIn(berlin, 30);
    const late = createUserIn(berlin, 1);
    expect(await usersIn(berlin)).toEqual([late.id, early.id]);
    expect(await onlineUsersIn(berlin)).toEqual([]);
  });

  test('shows verified online users before other online users', async () => {
    const other = createUserIn(paris);
    const verified = createUserIn(paris);
    const faceStatus = FaceAuthStatus.FaceAuthStatus_Success;
    server.backend.users.patch(verified.id, { faceStatus, checkedAvatar: '' });
    expect(await onlineUsersIn(paris)).toEqual([verified.id, other.id]);
  });

  test('leaves out users who have chosen not to appear in city lists', async () => {
    const hidden = createUserIn(berlin);
    await changeSettings(hidden, { hiddenIncity: true });
    expect(await usersIn(berlin)).toEqual([]);
  });

  test('includes users who have put a map pin in the city, unless they hide their position', async () => {
    // The user's own position is in Shanghai, so only the pin can bring them into Berlin's lists.
    // Being online is a matter of the user, not of the pin.
    const away = createUserIn(shanghai);
    const { pins } = server.backend;
    pins.change(away.id, pins.add(away.id).number, { lat: berlin.lat, lng: berlin.lng, valid: true });
    expect(await usersIn(berlin)).toEqual([away.id]);
    expect(await onlineUsersIn(berlin)).toEqual([away.id]);
    makeMember(away);
    await changeSettings(away, { hiddenLocation: true });
    expect(await usersIn(berlin)).toEqual([]);
  });
});
