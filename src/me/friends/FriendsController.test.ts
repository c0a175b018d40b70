/*
 * Tests `FriendsController` with a fake server whose lists live in one mutable object. `start`
 * launches the app and returns that object, the recorded unfollow calls and a function that opens
 * the controller. A test typically opens the lists, waits for the first load, changes the server
 * or the app state, and then waits for the lists to follow. The waiting is needed because the
 * controller loads in the background and doesn't expose its promises.
 */
import { describe, expect, it, vi } from 'vitest';
import { Relation } from '@/api/schema/gen/sns/v1/sns_pb';
import { openController } from '@/app/navigation/testPage';
import { peopleOf } from '@/people/People';
import { startTestApp } from '@/test/startTestApp';
import { FriendsController } from './FriendsController';
import { friendsTabs } from './friendsTabs';

/**
 * Only `userId` is required, so each test names just the fields that matter to it.
 */
interface ListedPerson {
  userId: number;
  isInvalid?: boolean;
  isFollower?: boolean;
  isOnline?: boolean;
  distance?: string;
}

/** Starts the app with a fake server. Tests can change the server's lists at any time. */
async function start(lists: {
  following?: ListedPerson[];
  followers?: ListedPerson[];
  olderFollowers?: ListedPerson[];
}) {
  // The handlers read these properties at each call, so assigning a new array to
  // `server.following` changes the next reply.
  const server = { following: [], followers: [], olderFollowers: [], ...lists };
  const secondPage = 5;
  const unfollowed: number[] = [];
  const removedFollowers: number[] = [];
  const { services, enterState } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
    backEnd: (router) => {
      router.service(Relation, {
        getFollowing: () => ({ list: server.following }),
        getFollower({ last }) {
          if (last === secondPage) return { list: server.olderFollowers };
          // A next page is announced only if there are older followers. Otherwise `last` is 0,
          // which the controller takes as the end of the list.
          return { list: server.followers, last: server.olderFollowers.length > 0 ? secondPage : 0 };
        },
        follow({ sourceId }) {
          // The new person comes first, as the controller looks for new entries at the top of the
          // list.
          server.following = [{ userId: sourceId }, ...server.following];
          return {};
        },
        unfollow({ sourceId }) {
          // The call is only recorded and the person stays in `server.following`, so a later visit
          // gets the same list unless the test changes it.
          unfollowed.push(sourceId);
          return {};
        },
        unfollowReverse({ sourceId }) {
          removedFollowers.push(sourceId);
          return {};
        },
      });
    },
  });
  // Each call creates a new controller on the same services, so a second call stands for a second
  // visit with the people store and other app state kept.
  const openFriends = () =>
    openController(() => new FriendsController(services, friendsTabs.following)).controller;
  return { server, unfollowed, removedFollowers, openFriends, people: peopleOf(services), enterState };
}

describe('the lists of followed users and followers', () => {
  const activeUser = { userId: 1 };
  const deletedUser = { userId: 2, isInvalid: true };
  const list = [activeUser, deletedUser];

  it('leave out deleted accounts, which are then unfollowed automatically', async () => {
    const { openFriends, unfollowed, removedFollowers } = await start({ following: list, followers: list });
    const { following, followers } = openFriends();
    await vi.waitFor(() => expect(following.items).toEqual([activeUser.userId]));
    await vi.waitFor(() => expect(followers.items).toEqual([activeUser.userId]));
    // The exact array also proves that the account was unfollowed only once, and that the active
    // user was left alone.
    await vi.waitFor(() => expect(unfollowed).toEqual([deletedUser.userId]));
    await vi.waitFor(() => expect(removedFollowers).toEqual([deletedUser.userId]));
  });

  it('include a deleted account again after the account was restored', async () => {
    const { openFriends, unfollowed, server } = await start({ following: list });
    openFriends();
    // Waiting here makes sure that the first visit has processed the deleted account before the
    // server's list changes.
    await vi.waitFor(() => expect(unfollowed).toEqual([deletedUser.userId]));

    server.following = [activeUser, { ...deletedUser, isInvalid: false }];
    const { following } = openFriends();
    await vi.waitFor(() => expect(following.items).toEqual([activeUser.userId, deletedUser.userId]));
    // Still the single entry from the first visit: the restored account was not unfollowed again.
    expect(unfollowed).toEqual([deletedUser.userId]);
  });

  it('show each person only once, even if the server lists the person on two pages', async () => {
    const { openFriends } = await start({
      followers: [{ userId: 1 }],
      olderFollowers: [{ userId: 1 }, { userId: 3 }],
    });
    const { followers } = openFriends();
    await vi.waitFor(() => expect(followers.items).toEqual([1]));
    // The second page brings 1 and 3. Person 1 is already listed, so only 3 is added, and the
    // missing `last` ends the list.
    await followers.loadMore();
    expect(followers.items).toEqual([1, 3]);
    expect(followers.more).toBe('ended');
  });

  it('are reloaded when the user returns to the app after an hour', async () => {
    const { openFriends, server, people, enterState } = await start({
      followers: [{ userId: 1, isOnline: true, distance: '0.2km' }],
    });
    const { followers } = openFriends();
    await vi.waitFor(() => expect(followers.items).toEqual([1]));

    enterState('hidden');
    server.followers = [{ userId: 1, isOnline: false, distance: '9km' }, { userId: 2 }];
    // The clock is moved only while the app resumes. The app was hidden at the real time, so the
    // difference is 60 minutes, and restoring the clock at once keeps the polling below on real
    // time.
    const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60 * 60_000);
    enterState('resumed');
    now.mockRestore();
    await vi.waitFor(() => expect(followers.items).toEqual([1, 2]));
    expect(people.get(1)).toMatchObject({ isOnline: false, distance: '9km' });
  });

  it('show a newly followed user immediately', async () => {
    const { openFriends, people } = await start({ followers: [{ userId: 1, isFollower: true }] });
    const { following, followers } = openFriends();
    await vi.waitFor(() => expect(followers.items).toEqual([1]));
    // The empty list must have loaded first. Otherwise its first load could already contain the
    // new person and hide a missing update.
    await vi.waitFor(() => expect(following.empty).toBe(true));
    void people.follow(1);
    await vi.waitFor(() => expect(following.items).toEqual([1]));
  });
});
