import { expect, it, vi } from 'vitest';
import { Relation } from '@/api/schema/gen/sns/v1/sns_pb';
import { openController } from '@/app/navigation/testPage';
import { peopleOf } from '@/people/People';
import { startTestApp } from '@/start/startTestApp';
import { FriendsController } from './FriendsController';

it('removes deleted accounts and unfollows them, but not because of a cached reply', async () => {
  const removals: string[] = [];
  const recordRemoval =
    (kind: string) =>
    ({ sourceId }: { sourceId: number }) => {
      removals.push(`${kind} ${sourceId}`);
      return {};
    };
  const deletedUser = { userId: 2, isInvalid: true };
  const list = [{ userId: 1, nickname: '南风', isFollower: true }, deletedUser];
  const { services } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
    backEnd: (router) => {
      router.service(Relation, {
        getFollowing: () => ({ list, last: 0 }),
        getFollower: ({ last }) => (last === 0 ? { list, last: 5 } : { list: [list[0]!, { userId: 3 }] }),
        unfollow: recordRemoval('unfollow'),
        unfollowReverse: recordRemoval('remove'),
      });
    },
  });
  const visit = async () => {
    const { following, fans } = new FriendsController(services, 0);
    await Promise.all([following.start(), fans.start()]);
    return { following, fans };
  };
  const { following, fans } = await visit();
  expect([following.items, fans.items]).toEqual([[1], [1]]);
  await fans.loadMore();
  expect([fans.items, fans.more]).toEqual([[1, 3], 'ended']);
  await vi.waitFor(() => expect(removals).toHaveLength(2));
  expect(removals.splice(0).sort()).toEqual(['remove 2', 'unfollow 2']);
  expect(peopleOf(services).get(1)).toMatchObject({ nickname: '南风', isFollower: true });

  // The account is restored, but the cached reply still calls it deleted.
  deletedUser.isInvalid = false;
  const later = await visit();
  expect([later.following.items, removals]).toEqual([[1, 2], []]);
});

it('updates the list of fans when the app returns after an hour', async () => {
  let fanList = [{ userId: 1, isOnline: true, distance: '0.2km' }];
  const { services, enterState } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
    backEnd: (router) => {
      router.service(Relation, {
        getFollowing: () => ({ list: fanList.slice(0, 1) }),
        getFollower: () => ({ list: fanList }),
      });
    },
  });
  const { fans } = openController(() => new FriendsController(services, 0)).controller;
  await vi.waitFor(() => expect(fans.items).toEqual([1]));
  enterState('hidden');
  fanList = [
    { userId: 1, isOnline: false, distance: '9km' },
    { userId: 2, isOnline: true, distance: '' },
  ];
  const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60 * 60_000);
  enterState('resumed');
  now.mockRestore();
  await vi.waitFor(() => expect(fans.items).toEqual([1, 2]));
  expect(peopleOf(services).get(1)).toMatchObject({ isOnline: false, distance: '9km' });
});

it('adds a fan to the followed people as soon as the user follows back', async () => {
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
  const friends = new FriendsController(services, 1);
  friends.ready();
  await vi.waitFor(() => expect([friends.fans.items, friends.following.empty]).toEqual([[1], true]));
  void peopleOf(services).follow(1);
  await vi.waitFor(() => expect(friends.following.items).toEqual([1]));
});
