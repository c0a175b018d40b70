/*
 * Tests which visits a profile's owner gets to see, when they are notified, and what an incognito
 * visit gives away. Each test starts a fresh server with one host. Visits are made by requesting
 * the host's homepage, and results are read as the host through the visitor list and the
 * statistics. The last group changes the position that the host's phone reports and blocks guests
 * in turn, to check that neither singles out an incognito visitor.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { Message } from '@/api/schema/gen/im/v1/im_pb';
import { Blacklist, Visit } from '@/api/schema/gen/sns/v1/sns_pb';
import { User } from '@/api/schema/gen/user/v1/user_pb';
import { TestBackend, type TestUser } from '../testBackend';

const shanghai = { lat: 31.23, lng: 121.47 };
/**
 * Converts kilometers to degrees of latitude: 45 km are about 0.404 degrees. The tests move people
 * only north and south, because a degree of longitude has a different length at each latitude.
 */
const KM_PER_DEGREE = 111.3;

let server: TestBackend;
let host: TestUser;
beforeEach(async () => {
  server = await TestBackend.start();
  host = server.createUser();
});
afterEach(() => server.end());

/** Lets a member visit others without showing who they are. */
function goIncognito({ id }: TestUser): void {
  const { users, memberships } = server.backend;
  memberships.extend(id, { months: 1, level: 1, product: 'gift' });
  // Copies the other privacy settings, so that only `StealthMode` changes.
  users.patch(id, { privacy: { ...users.getExisting(id).privacy, StealthMode: true } });
}

/**
 * The visit is a side effect of loading the homepage. The default owner is read at each call, so
 * it is the host of the current test.
 */
const visit = (visitor: TestUser, owner = host) =>
  server.client(User, visitor.token).getHomepage({ sourceId: owner.id });

/**
 * Reading the list is not neutral: it marks the visits as read and clears the pending
 * notifications. `headers` can carry the position that the owner's phone reports.
 */
const visitorsOf = async (owner: TestUser, headers: Record<string, string> = {}) =>
  (await server.client(Visit, owner.token, headers).getVisitorList({ size: 20 })).list;

describe('the list of visitors to a profile', () => {
  test('contains everybody who has opened the profile, except its owner', async () => {
    const guest = server.createUser();
    await visit(guest);
    // The host's own request takes the same path as the guest's, but must leave no entry.
    await visit(host);
    expect(await visitorsOf(host)).toEqual([expect.objectContaining({ userId: guest.id, isUnread: true })]);
  });

  test('doesn’t contain deleted users', async () => {
    const guest = server.createUser();
    await visit(guest);
    // The visit was recorded while the account still existed, so the deletion has to take it off
    // the list.
    await server.client(User, guest.token).deregister({});
    expect(await visitorsOf(host)).toEqual([]);
  });
});

test('the visitor statistics count public visitors within 50 km as nearby', async () => {
  const guest = server.createUser();
  server.backend.users.setPresence(guest.id, Date.now(), shanghai);
  await visit(guest);
  const countNearby = async (kmFromGuest: number) => {
    // The guest stays in place and the host moves north. The server measures to an approximate
    // point, up to a few hundred meters from the guest, so 45 and 55 km keep well away from the
    // limit of 50.
    const headers = {
      'x-lat': String(shanghai.lat + kmFromGuest / KM_PER_DEGREE),
      'x-lng': String(shanghai.lng),
    };
    return (await server.client(Visit, host.token, headers).getStatistics({})).mthActiveCount;
  };
  expect(await countNearby(45)).toBe(1);
  expect(await countNearby(55)).toBe(0);
});

describe('the notification about a profile visitor', () => {
  test('is sent only once per visitor until the profile’s owner opens the list of visitors', async () => {
    const guest = server.createUser();
    // The spy only watches, and the real command still runs. It counts calls from here on.
    const sendCommand = vi.spyOn(server.backend.messenger, 'command');
    await visit(guest);
    await visit(guest);
    expect(sendCommand).toHaveBeenCalledTimes(1);
    // Without this step, the third visit would stay silent like the second.
    await visitorsOf(host);
    await visit(guest);
    expect(sendCommand).toHaveBeenCalledTimes(2);
  });

  test('that an offline phone has missed is dropped once the owner opens the list of visitors', async () => {
    const missedCommands = async () => (await server.client(Message, host.token).syncCmd({ limit: 20 })).list;
    await visit(server.createUser());
    expect(await missedCommands()).toHaveLength(1);
    await visitorsOf(host);
    expect(await missedCommands()).toEqual([]);
  });
});

describe('an incognito visit to a profile', () => {
  test('appears in the list of visitors without the visitor’s identity', async () => {
    const guest = server.createUser();
    server.backend.users.patchProfile(guest.id, { nickname: 'Mystery' });
    goIncognito(guest);
    await visit(guest);
    const visitors = await visitorsOf(host);
    // An incognito entry is sent without a user id, and a missing number arrives as 0.
    expect(visitors).toEqual([expect.objectContaining({ userId: 0, stealthMode: true })]);
    // Searches the whole reply, so that the name would be noticed in any field, not just in
    // `nickname`.
    expect(JSON.stringify(visitors)).not.toContain('Mystery');
  });

  test('shows a different avatar on each profile, so that the visitor can’t be recognized', async () => {
    const guest = server.createUser();
    const otherHost = server.createUser();
    goIncognito(guest);
    await visit(guest, host);
    await visit(guest, otherHost);
    const [first] = await visitorsOf(host);
    const [second] = await visitorsOf(otherHost);
    // The picture's URL is made from the visit's alias, so different URLs mean that the guest has
    // a different alias on each profile.
    expect(first!.avatar).not.toBe(second!.avatar);
  });

  test('is listed separately from an earlier public visit by the same user', async () => {
    const guest = server.createUser();
    await visit(guest);
    goIncognito(guest);
    await visit(guest);
    const visitorIds = (await visitorsOf(host)).map(({ userId }) => userId);
    // Without a compare function, `sort` compares the ids as text. That is enough here, because 0
    // comes before any positive id. The 0 is the incognito visit.
    expect(visitorIds.sort()).toEqual([0, guest.id]);
  });

  describe('an incognito visit by one of several users in the same city', () => {
    let guests: TestUser[];
    beforeEach(async () => {
      // Places the guests 2, 3 and 4 km north of the center. They then visit one after another, so
      // that the order of the visits is fixed.
      guests = [2, 3, 4].map(createIncognitoGuest);
      for (const guest of guests) await visit(guest);
    });

    function createIncognitoGuest(kmFromCenter: number): TestUser {
      const guest = server.createUser();
      const lat = shanghai.lat + kmFromCenter / KM_PER_DEGREE;
      server.backend.users.setPresence(guest.id, Date.now(), { ...shanghai, lat });
      goIncognito(guest);
      return guest;
    }

    /** What the host sees if their phone reports this latitude. */
    async function statisticsAt(lat: number) {
      const headers = { 'x-lat': String(lat), 'x-lng': String(shanghai.lng) };
      const statistics = await server.client(Visit, host.token, headers).getStatistics({});
      // Keeps the order of the list, so a comparison also notices if the same entries change
      // places.
      const avatars = (await visitorsOf(host, headers)).map(({ avatar }) => avatar);
      return { avatars, total: statistics.mthTotalCount, nearby: statistics.mthActiveCount };
    }

    /** The statistics count visitors within 50 km, and only some of the guests are that close to the second. */
    const falseLatitudes = [shanghai.lat, shanghai.lat - 47 / KM_PER_DEGREE, 50];
    // From 47 km south of the center, the guests are about 49, 50 and 51 km away, on both sides of
    // the limit. Latitude 50 is some 2,000 km from all of them. The results keep the order of the
    // latitudes.
    const readFromAllPlaces = () => Promise.all(falseLatitudes.map(statisticsAt));

    test('can’t be traced by comparing the statistics for several false positions', async () => {
      // From the first position, all three guests are within 4 km. If incognito visits counted as
      // nearby, the number would be 3 there and lower elsewhere.
      for (const statistics of await readFromAllPlaces())
        expect(statistics).toMatchObject({ total: 3, nearby: 0 });
    });

    test('can’t be traced by blocking the users one by one', async () => {
      const blacklist = server.client(Blacklist, host.token);
      // The state before any block, with which every later reading must agree in avatars, total
      // and nearby count.
      const before = await readFromAllPlaces();
      for (const guest of guests) {
        await blacklist.add({ sourceId: guest.id });
        // A visit during the block isn't recorded. Otherwise, the list would change after the block.
        await visit(guest);
        expect(await readFromAllPlaces()).toEqual(before);
        // Lifts the block before the next guest's turn, so that each round tests one user alone.
        // The check below would notice if the visit made during the block turned up afterwards.
        await blacklist.delete({ sourceId: guest.id });
        expect(await readFromAllPlaces()).toEqual(before);
      }
    });
  });
});
