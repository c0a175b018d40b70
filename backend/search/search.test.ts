import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { Club, PlaceCategory } from '@/api/schema/gen/club/v1/club_pb';
import { Post } from '@/api/schema/gen/feed/v1/feed_pb';
import { Message } from '@/api/schema/gen/im/v1/im_pb';
import { ClubStatus, Search, SearchRelationship } from '@/api/schema/gen/search/v1/search_pb';
import { Blacklist, Relation, Visit } from '@/api/schema/gen/sns/v1/sns_pb';
import { Online } from '@/api/schema/gen/track/v1/track_pb';
import {
  AlbumPermission,
  FaceAuthStatus,
  Relationship,
  User,
  UserSetting,
} from '@/api/schema/gen/user/v1/user_pb';
import { announceUser } from '../notices/announcements';
import { TestBackend } from '../testBackend';

const shanghai = { lat: 31.23, lng: 121.47 };

let server: TestBackend;
beforeAll(async () => {
  server = await TestBackend.start();
  server.backend.reviews.approveAfterMs = undefined;
});
afterAll(() => server.end());

/** A user at this distance to the north of Shanghai's centre. */
function createUserAt(km: number, profile: object = {}) {
  const person = server.createUser();
  server.backend.users.patchProfile(person.id, { nickname: `${km} km`, ...profile });
  server.backend.users.setPresence(person.id, Date.now(), { ...shanghai, lat: shanghai.lat + km / 111.3 });
  return person;
}

test('nearby users are sorted by distance, without those who hide or block the caller', async () => {
  const me = createUserAt(0);
  const people = [3, 1, 7, 5, 2, 9].map((km) => createUserAt(km));
  await server.client(UserSetting, people[2]!.token).updateUserSetting({ hiddenNearby: true });
  await server.client(Blacklist, people[3]!.token).add({ sourceId: me.id });
  const search = server.client(Search, me.token);
  const names = async (page: number) => {
    const { list } = await search.queryNearbyUser({ page, pageSize: 2, ...shanghai });
    return list.map(({ nickname }) => nickname);
  };
  expect([await names(1), await names(2), await names(3)]).toEqual([['1 km', '2 km'], ['3 km', '9 km'], []]);
});

test('users nearby are notified of a new user who doesn’t hide', async () => {
  const [me, newcomer] = [createUserAt(0), createUserAt(1)];
  const { users, messenger } = server.backend;
  const command = vi.spyOn(messenger, 'command');
  const isAnnounced = async (settings: object) => {
    command.mockClear();
    await server.client(UserSetting, newcomer.token).updateUserSetting(settings);
    announceUser(server.backend, users.get(newcomer.id)!);
    return command.mock.calls.some(([to]) => to === me.id);
  };
  expect(await isAnnounced({})).toBe(true);
  expect(await isAnnounced({ hiddenMap: true })).toBe(false);
  expect(await isAnnounced({ hiddenMap: false, hiddenNearby: true })).toBe(false);
  command.mockRestore();
});

test('searches from invented positions reveal only a user’s approximate position', async () => {
  const searcher = createUserAt(0);
  const target = createUserAt(4);
  const landmark = createUserAt(4.1);
  const search = server.client(Search, searcher.token);
  const answers = async () => {
    const results: unknown[] = [];
    for (let step = 0; step < 20; step++) {
      const at = { lat: 31.26 + step * 0.0007, lng: 121.46 + step * 0.0009 };
      const near = await search.queryNearbyUser({ page: 1, pageSize: 100, ...at });
      const shown = near.list.filter(({ userId }) => [target.id, landmark.id].includes(userId));
      const box = { latMin: at.lat, latMax: at.lat + 0.0007, lngMin: 121, lngMax: 122 };
      const { userList } = await search.queryMapHome(box);
      const found = userList.find(({ userId }) => userId === target.id);
      results.push([shown.map(({ userId, distance }) => [userId, distance]), found?.lat, found?.lng]);
    }
    return results;
  };
  const { users, pins } = server.backend;
  users.setPresence(target.id, Date.now(), { lat: 31.2642, lng: 121.467 });
  const before = await answers();
  users.setPresence(target.id, Date.now(), { lat: 31.2678, lng: 121.4712 });
  expect(await answers()).toEqual(before);
  expect(JSON.stringify(before)).toContain('31.26');

  pins.change(target.id, pins.add(target.id).number, { lat: 31.2678, lng: 121.4712, valid: true });
  server.backend.memberships.extend(target.id, 1, 1, '');
  await server.client(UserSetting, target.token).updateUserSetting({ hiddenLocation: true });
  const everywhere = { latMin: -90, latMax: 90, lngMin: -180, lngMax: 180 };
  const { userList } = await search.queryMapHome(everywhere);
  expect(userList.map(({ userId }) => userId)).toContain(landmark.id);
  expect(userList.map(({ userId }) => userId)).not.toContain(target.id);
  const { list } = await search.queryNearbyUser({ page: 1, pageSize: 100, lat: 31.2678, lng: 121.4712 });
  expect(list.at(-1)).toMatchObject({ userId: target.id, distance: '' });
});

test('filters use the values of the search API, which differ from those in profiles', async () => {
  const me = createUserAt(0);
  const single = createUserAt(0.5, {
    relationship: Relationship.SINGLE,
    birthday: '1994-03-25',
    height: 180,
  });
  createUserAt(0.6, { relationship: Relationship.IN_DATING, birthday: '1994-03-25', height: 180 });
  createUserAt(0.7, { relationship: Relationship.SINGLE, birthday: '1994-08-25', height: 180 });
  createUserAt(0.8, { relationship: Relationship.SINGLE, birthday: '1994-03-25', height: 170 });
  const filter = { relationship: [SearchRelationship.Single], zodiac: ['aries'], heightMin: 175 };
  const { list } = await server
    .client(Search, me.token)
    .queryNearbyUser({ page: 1, pageSize: 30, ...filter });
  expect(list.map(({ userId }) => userId)).toEqual([single.id]);
});

test.each([
  [31.23, 121.47, '310000', '上海', '上海'],
  [22.54, 114.06, '440000', '广东', '深圳'],
  [22.28, 114.16, '344', '香港', '香港'],
  [51.5, -0.12, '826', '英国', '伦敦'],
  [-33.87, 151.2, '036', '澳大利亚', '悉尼'],
  [0, 0, '', '', ''],
])('the position %f, %f is in region %s', async (lat, lng, adminCode, name, cityName) => {
  const online = server.client(Online, server.createUser().token);
  expect(await online.getAdminCodeByGeo({ lat, lng })).toMatchObject({ adminCode, name });
  expect(await online.getCityByGeo({ lat, lng })).toMatchObject({ cityName });
});

test('a new place and changes to it are visible to others after their approval', async () => {
  const owner = createUserAt(1);
  const guest = createUserAt(2);
  const place = { name: '<b>Bar', placeCategory: PlaceCategory.BAR, ...shanghai };
  await server.client(Club, owner.token).applyClub(place);
  const found = async () => {
    const { list } = await server
      .client(Search, guest.token)
      .queryClubByCodeAndGeo({ adminCode: '310000', page: 1, pageSize: 5 });
    return list.map(({ name }) => name);
  };
  expect(await found()).toEqual([]);
  const [{ id } = { id: '' }] = (await server.control('reviews')) as { id: string }[];
  const clubId = Number(id);
  // A post can contain the id of any place, but doesn't show a hidden one.
  const { postId } = await server.client(Post, guest.token).publish({ content: '?', clubId });
  const named = async () => (await server.client(Post, guest.token).getDetail({ postId })).clubInfo?.name;
  expect(await named()).toBeUndefined();
  await server.control('review', { kind: 'place', id, approved: true });
  expect([...(await found()), await named()]).toEqual(['bBar', 'bBar']);

  // Other users can suggest corrections. Only the fields that they changed are used.
  const correction = `${clubId} ${guest.id}`;
  await server.client(Club, guest.token).updateClub({ ...place, clubId, description: 'Closed on Mondays' });
  await server.client(Club, owner.token).updateClub({ ...place, clubId, name: 'New name' });
  expect(await found()).toEqual(['bBar']);
  const detail = await server.client(Club, owner.token).getClubDetail({ clubId });
  expect(detail).toMatchObject({ name: 'New name', status: ClubStatus.UPDATE_AUDITING });
  await server.control('review', { kind: 'place', id, approved: true });
  expect(await found()).toEqual(['New name']);
  const seen = () => server.client(Club, guest.token).getClubDetail({ clubId });
  // The user sees that the correction is under review. Another one would replace it.
  expect(await seen()).toMatchObject({ description: '', status: ClubStatus.UPDATE_AUDITING });
  await server.control('review', { kind: 'correction', id: correction, approved: true });
  expect(await seen()).toMatchObject({
    name: 'New name',
    description: 'Closed on Mondays',
    status: ClubStatus.NORMAL,
  });
});

test('visitors appear in the host’s list, and members who visit incognito have no name there', async () => {
  const host = createUserAt(1);
  const open = createUserAt(2, { nickname: 'Open' });
  const hidden = createUserAt(3, { nickname: 'Hidden' });
  server.backend.memberships.extend(hidden.id, 1, 1, '');
  const { privacy } = server.backend.users.get(hidden.id)!;
  server.backend.users.patch(hidden.id, { privacy: { ...privacy, StealthMode: true } });
  for (const { token } of [open, hidden, host])
    await server.client(User, token).getHomepage({ sourceId: host.id });
  const visitorsOf = async ({ token }: { token: string }) =>
    (await server.client(Visit, token).getVisitorList({ size: 20 })).list;
  const list = await visitorsOf(host);
  expect(list).toHaveLength(2);
  expect(list).toContainEqual(expect.objectContaining({ userId: open.id, nickname: 'Open', isUnread: true }));
  expect(list).toContainEqual(expect.objectContaining({ userId: 0, stealthMode: true }));
  expect(JSON.stringify(list)).not.toContain('Hidden');

  // Incognito visits of one user have nothing in common, and don't remove the user's earlier visit from the list.
  server.backend.users.patch(open.id, { privacy: { ...privacy, StealthMode: true } });
  server.backend.memberships.extend(open.id, 1, 1, '');
  await server.client(User, open.token).getHomepage({ sourceId: host.id });
  await server.client(User, hidden.token).getHomepage({ sourceId: open.id });
  const faces = [...(await visitorsOf(host)), ...(await visitorsOf(open))].filter(
    (visit) => visit.stealthMode,
  );
  expect(new Set(faces.map(({ avatar }) => avatar)).size).toBe(3);
  expect((await visitorsOf(host)).map(({ userId }) => userId)).toContain(open.id);

  await server.client(User, open.token).deregister({});
  expect(JSON.stringify(await visitorsOf(host))).not.toContain('Open');
});

test('a user who visits twice before the host has seen the list counts as one visitor', async () => {
  const host = createUserAt(1);
  const guest = createUserAt(2);
  const command = vi.spyOn(server.backend.messenger, 'command');
  const visit = () => server.client(User, guest.token).getHomepage({ sourceId: host.id });
  await visit();
  await visit();
  expect(command).toHaveBeenCalledTimes(1);
  const pendingCommands = async () =>
    (await server.client(Message, host.token).syncCmd({ limit: 20 })).list.length;
  expect(await pendingCommands()).toBe(1);
  await server.client(Visit, host.token).getVisitorList({ size: 20 });
  // The host's other phone must not count this visitor any more.
  expect(await pendingCommands()).toBe(0);
  await visit();
  expect(command).toHaveBeenCalledTimes(2);
  command.mockRestore();
});

test('a host can’t identify incognito visitors by blocking users or by changing their own position', async () => {
  const host = createUserAt(1);
  const guests = [createUserAt(2), createUserAt(3), createUserAt(4)];
  for (const { id, token } of guests) {
    const { privacy } = server.backend.users.get(id)!;
    server.backend.users.patch(id, { privacy: { ...privacy, StealthMode: true } });
    server.backend.memberships.extend(id, 1, 1, '');
    await server.client(User, token).getHomepage({ sourceId: host.id });
  }
  const blacklist = server.client(Blacklist, host.token);
  const answers: unknown[] = [];
  for (const { id } of guests) {
    await blacklist.add({ sourceId: id });
    // Visits during the block aren't recorded. Otherwise, they would appear after the user is unblocked.
    await server
      .client(User, guests.find((guest) => guest.id === id)!.token)
      .getHomepage({ sourceId: host.id });
    for (const lat of [shanghai.lat, shanghai.lat + 0.4489, 50]) {
      const here = { 'x-lat': String(lat), 'x-lng': String(shanghai.lng) };
      const { list } = await server.client(Visit, host.token, here).getVisitorList({ size: 20 });
      const { mthTotalCount, mthActiveCount } = await server
        .client(Visit, host.token, here)
        .getStatistics({});
      answers.push([list.map(({ avatar }) => avatar), mthTotalCount, mthActiveCount]);
    }
    await blacklist.delete({ sourceId: id });
  }
  expect(answers).toEqual(answers.map(() => [expect.arrayContaining([expect.any(String)]), 3, 0]));
  expect(new Set(answers.map((answer) => JSON.stringify(answer))).size).toBe(1);
});

test('members who hide their badge aren’t found or listed as members', async () => {
  const me = createUserAt(0);
  const [shown, hidden, other] = [createUserAt(201), createUserAt(202), createUserAt(203)];
  for (const { id } of [shown, hidden]) server.backend.memberships.extend(id, 1, 1, 'gift');
  await server.client(UserSetting, hidden.token).updateUserSetting({ showVip: false });
  const query = { latMin: 33, latMax: 33.1, lngMin: 121, lngMax: 122 };
  const found = async (isVip: boolean) => {
    const { userList } = await server.client(Search, me.token).queryMapHome({ ...query, isVip });
    return userList.map(({ userId }) => userId);
  };
  expect(await found(false)).toEqual([shown.id, hidden.id, other.id]);
  expect(await found(true)).toEqual([shown.id]);
  const album = server.client(AlbumPermission, me.token);
  for (const { id } of [shown, hidden]) await album.addAllowedUser({ allowedUserId: id });
  const { list } = await album.getAllowedUserList({ size: 20 });
  expect(list.map(({ userId, vipLevel }) => [userId, vipLevel])).toEqual(
    expect.arrayContaining([
      [shown.id, 1],
      [hidden.id, 0],
    ]),
  );
});

test('a user is found by the alias that the caller has given them, but not by others’ aliases', async () => {
  const [me, stranger, friend] = [createUserAt(0), createUserAt(1), createUserAt(2, { nickname: '顾夏' })];
  server.backend.relations.setRemark(me.id, friend.id, '看展 Buddy');
  const find = async ({ token }: typeof me, keyword: string) => {
    const { list } = await server
      .client(Search, token)
      .searchUserByKeyword({ keyword, page: 1, pageSize: 15 });
    const { users } = await server.client(Relation, token).getMentionList({ keyword, page: 1 });
    return [list, users].map((found) => found.map(({ userId }) => userId));
  };
  for (const name of ['buddy', '顾夏']) expect(await find(me, name)).toEqual([[friend.id], [friend.id]]);
  expect(await find(stranger, 'buddy')).toEqual([[], []]);
});

test('people search and the mention picker find a nickname that is typed without accents or full-width letters', async () => {
  const { token } = createUserAt(0);
  for (const [nickname, keyword] of [
    ['İbrahim7', 'ibrahim7'],
    ['Zoé7', 'ZOE7'],
    ['ＬＥＯ２７', 'leo27'],
  ] as const) {
    const { id } = createUserAt(1, { nickname });
    const { list } = await server
      .client(Search, token)
      .searchUserByKeyword({ keyword, page: 1, pageSize: 15 });
    const { users } = await server.client(Relation, token).getMentionList({ keyword, page: 1 });
    expect([...list, ...users].map(({ userId }) => userId)).toEqual([id, id]);
  }
});

test('users are found by the topics in their texts, regardless of capital letters', async () => {
  const me = createUserAt(0);
  const fans = ['#Kayaking', 'sea, #kayaking'].map((intro, km) => createUserAt(km, { intro }));
  createUserAt(3, { intro: '#kayak' });
  const { list } = await server
    .client(Search, me.token)
    .queryUsersByTags({ tag: 'kayaking', page: 1, pageSize: 20 });
  expect(list.map(({ userId }) => userId)).toEqual(fans.map(({ id }) => id));
});

test('a user who stops sharing their position disappears from the map and has no distance', async () => {
  const [me, other] = [createUserAt(0), createUserAt(1)];
  const search = server.client(Search, me.token);
  const distance = async () => {
    const { list } = await search.queryNearbyUser({ page: 1, pageSize: 100, ...shanghai });
    return list.find(({ userId }) => userId === other.id)?.distance;
  };
  expect(await distance()).not.toBe('');
  // The app has no permission to use the position.
  await server.client(User, other.token, { 'x-lat': '0.0', 'x-lng': '0.0' }).getProfile({});
  expect(await distance()).toBe('');
  const { userList } = await search.queryMapHome({ latMin: 31, latMax: 32, lngMin: 121, lngMax: 122 });
  expect(userList.map(({ userId }) => userId)).not.toContain(other.id);
});

test('online users of a city are sorted by their verification first', async () => {
  const { users } = server.backend;
  const verified = { faceStatus: FaceAuthStatus.FaceAuthStatus_Success, checkedAvatar: '' };
  const people = [server.createUser(verified), server.createUser(), server.createUser()];
  for (const { id } of people) users.setPresence(id, Date.now() + id, { lat: 48.86, lng: 2.35 });
  const search = server.client(Search, createUserAt(0).token);
  const { list } = await search.queryActiveUserByCode({ adminCode: '250' });
  const [first, second, third] = people.map(({ id }) => id);
  expect(list.map(({ userId }) => userId)).toEqual([first, third, second]);
});

test('a city lists users who are there or have a pin there, by when they were last online', async () => {
  const { pins, users } = server.backend;
  const berlin = { lat: 52.52, lng: 13.4 };
  const [early, away, late, hidden] = [
    server.createUser(),
    server.createUser(),
    server.createUser(),
    server.createUser(),
  ];
  const lastSeen = { [early.id]: 30, [late.id]: 1, [hidden.id]: 0 };
  for (const [id, hours] of Object.entries(lastSeen))
    users.setPresence(Number(id), Date.now() - hours * 3_600_000, berlin);
  users.setPresence(away.id, Date.now(), shanghai);
  const { number } = pins.add(away.id);
  const search = server.client(Search, createUserAt(0).token);
  const listed = async () => {
    const { list } = await search.queryUserByCode({ adminCode: '276', pageSize: 2 });
    const online = await search.queryActiveUserByCode({ adminCode: '276' });
    return [list, online.list].map((found) => found.map(({ userId }) => userId));
  };
  const { settings } = users.get(hidden.id)!;
  users.patch(hidden.id, { settings: { ...settings, hiddenIncity: true } });
  expect(await listed()).toEqual([[late.id, early.id], []]);
  pins.change(away.id, number, { ...berlin, valid: true });
  expect(await listed()).toEqual([[away.id, late.id], [away.id]]);
  // A user who hides their position isn't visible at any pin.
  server.backend.memberships.extend(away.id, 1, 1, '');
  await server.client(UserSetting, away.token).updateUserSetting({ hiddenLocation: true });
  expect(await listed()).toEqual([[late.id, early.id], []]);
});

test('reading too many profiles in a row is rejected', async () => {
  const [reader, host] = [server.createUser(), server.createUser()];
  const user = server.client(User, reader.token);
  const visit = () => user.getHomepage({ sourceId: host.id });
  await user.getHomepage({ sourceId: reader.id });
  await Promise.all(Array.from({ length: 500 }, visit));
  await expect(visit()).rejects.toThrow('浏览太频繁');
  await expect(user.shareUser({ sourceId: host.id })).rejects.toThrow('浏览太频繁');
  await expect(user.getHomepage({ sourceId: reader.id })).resolves.toBeDefined();
  const imUids = Array.from({ length: 1000 }, (_, index) => `quon-${index}`);
  const readNames = () => user.getMetaByImUids({ imUids });
  await Promise.all(Array.from({ length: 10 }, readNames));
  await expect(readNames()).rejects.toThrow('浏览太频繁');
});
