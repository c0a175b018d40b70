/*
 * Checks `Friends` against a fake `Relation` service: deleted accounts, paging, the refresh after
 * a long absence, and a follow that happens while the lists are open. The handlers read variables
 * that the tests change later, so a new answer needs no new server. Most work runs in the
 * background, which is why the tests poll with `vi.waitFor` instead of awaiting a call.
 */
import { expect, it, vi } from 'vitest';
import { Relation } from '@/api/schema/gen/sns/v1/sns_pb';
import { openController } from '@/app/navigation/testPage';
import { peopleOf } from '@/people/People';
import { startTestApp } from '@/start/startTestApp';
import { Friends } from './Friends';

it('whose account has ended is left out and parted, and is not parted any more once he is back', async () => {
  const parted: string[] = [];
  // Builds a fake handler that records its label and the id, such as 'unfollow 2', so that one
  // array shows which of the two calls was made for whom.
  const part =
    (how: string) =>
    ({ sourceId }: { sourceId: number }) => {
      parted.push(`${how} ${sourceId}`);
      return {};
    };
  // Kept in its own variable because the test changes it later. `list` holds the same object, so
  // the change reaches both handlers.
  const back = { userId: 2, isInvalid: true };
  const list = [{ userId: 1, nickname: '南风', isFollower: true }, back];
  const { services } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
    backEnd: (router) => {
      router.service(Relation, {
        getFollowing: () => ({ list, last: 0 }),
        // The first page is asked for with 0 and names 5 as the cursor of the next. The second
        // page repeats person 1 and sets no `last`, which is then read as 0 and ends the list.
        getFollower: ({ last }) => (last === 0 ? { list, last: 5 } : { list: [list[0]!, { userId: 3 }] }),
        unfollow: part('unfollow'),
        unfollowReverse: part('remove'),
      });
    },
  });
  const visit = async () => {
    const { following, fans } = new Friends(services, 0);
    await Promise.all([following.start(), fans.start()]);
    return { following, fans };
  };
  const { following, fans } = await visit();
  expect([following.items, fans.items]).toEqual([[1], [1]]);
  await fans.loadMore();
  expect([fans.items, fans.more]).toEqual([[1, 3], 'ended']);
  // The lists don't wait for these calls, so they may arrive after the items are there.
  await vi.waitFor(() => expect(parted).toHaveLength(2));
  // `splice(0)` also empties the array, so the check after the second visit sees only new calls.
  // Sorting is needed because the two lists load in parallel.
  expect(parted.splice(0).sort()).toEqual(['remove 2', 'unfollow 2']);
  expect(peopleOf(services).get(1)).toMatchObject({ nickname: '南风', isFollower: true });

  // The phone still keeps the last answer.
  back.isInvalid = false;
  const later = await visit();
  expect([later.following.items, parted]).toEqual([[1, 2], []]);
});

it('whoever left the page open reads hours later who is there now, and finds his new fans', async () => {
  let told = [{ userId: 1, isOnline: true, distance: '0.2km' }];
  const { services, enterState } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
    backEnd: (router) => {
      router.service(Relation, {
        getFollowing: () => ({ list: told.slice(0, 1) }),
        getFollower: () => ({ list: told }),
      });
    },
  });
  const { fans } = openController(() => new Friends(services, 0)).controller;
  await vi.waitFor(() => expect(fans.items).toEqual([1]));
  enterState('hidden');
  told = [
    { userId: 1, isOnline: false, distance: '9km' },
    { userId: 2, isOnline: true, distance: '' },
  ];
  // The argument is computed while the spy still passes calls through, so the result is the real
  // time plus 60 minutes. The app was hidden at the real time, which makes the absence an hour
  // long.
  const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60 * 60_000);
  enterState('resumed');
  now.mockRestore();
  await vi.waitFor(() => expect(fans.items).toEqual([1, 2]));
  expect(peopleOf(services).get(1)).toMatchObject({ isOnline: false, distance: '9km' });
});

it('whom the user has just followed, here or on a page above, stands at once among those whom he follows', async () => {
  const followed: number[] = [];
  const { services } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
    backEnd: (router) => {
      router.service(Relation, {
        getFollowing: () => ({ list: followed.map((userId) => ({ userId })) }),
        getFollower: () => ({ list: [{ userId: 1, isFollower: true }] }),
        follow: ({ sourceId }) => {
          followed.push(sourceId);
          return {};
        },
      });
    },
  });
  const friends = new Friends(services, 1);
  friends.ready();
  // Both first loads must be over before the follow. Otherwise the first load of `following` could
  // itself bring person 1, and the test would pass without the update.
  await vi.waitFor(() => expect([friends.fans.items, friends.following.empty]).toEqual([[1], true]));
  void peopleOf(services).follow(1);
  await vi.waitFor(() => expect(friends.following.items).toEqual([1]));
});
