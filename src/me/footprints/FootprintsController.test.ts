/*
 * Checks which stored users and posts `FootprintsController` shows, and which ones are also
 * removed from the phone. A test passes the stored ids to `start`, opens the controller through
 * `openFootprints` and then looks at its lists, in some cases also at the storage. People and
 * posts are changed before or after opening, depending on whether the test is about reading the
 * lists or about updating them.
 */
import { describe, expect, it } from 'vitest';
import { Post, PostStatus } from '@/api/schema/gen/feed/v1/feed_pb';
import { Blacklist } from '@/api/schema/gen/sns/v1/sns_pb';
import { readFootprints } from '@/app/stores/footprints';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { peopleOf } from '@/people/People';
import { startTestApp } from '@/test/startTestApp';
import { FootprintsController } from './FootprintsController';

/**
 * The block list of the test server contains this user in each test, even if the user isn't in the
 * stored history.
 */
const blockedUser = 3;
/**
 * `start` doesn't treat this user specially. The test that needs the suspension sets it in
 * `People`.
 */
const suspendedUser = 4;
const otherUser = 5;

interface StoredFootprints {
  users?: number[];
  posts?: number[];
}

/** Starts the app for a user who has opened the pages of these users and posts, given by their ids. */
async function start({ users = [], posts = [] }: StoredFootprints = {}) {
  const { services } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: {
      profile: { userId: 7, imUid: 'quon-7' },
      '7_history_user': users.map((user_id) => ({ user_id })),
      '7_history_post': posts.map((post_id) => ({ post_id })),
    },
    backEnd: (router) => {
      router.service(Blacklist, { getList: () => ({ list: [{ userId: blockedUser }] }) });
      router.service(Post, {
        deletePost: () => ({}),
        // Any post whose details are loaded counts as deleted by its author, so a test must not
        // call `loadDetail` for a post that should stay in the list.
        getDetail: ({ postId }) => ({ sourceId: postId, status: PostStatus.RECYCLED_BY_AUTHOR }),
      });
    },
  });
  // Opening is a separate step, so that a test can change people or delete posts before the lists
  // are read. The controller is returned after `ready`, when the lists are no longer undefined.
  const openFootprints = async () => {
    const footprints = new FootprintsController(services, new AbortController().signal);
    await footprints.ready();
    return footprints;
  };
  return { services, people: peopleOf(services), openFootprints };
}

describe('the history of visited profiles and posts', () => {
  it('drops blocked users from the list and from the phone’s storage', async () => {
    const { services, openFootprints } = await start({ users: [blockedUser, otherUser] });
    const footprints = await openFootprints();
    // `ready` doesn't wait for the block list, which is fetched in the background. Until it
    // arrives, the blocked user can still be in the list, so both checks poll.
    await expect.poll(() => footprints.users).toMatchObject([{ user_id: otherUser }]);
    await expect.poll(() => readFootprints(services, 'user')).toMatchObject([{ user_id: otherUser }]);
  });

  it('hides suspended users, but keeps their entries for when the suspension ends', async () => {
    const { services, people, openFootprints } = await start({ users: [blockedUser, suspendedUser] });
    // The stored visits have no field for a suspension, so the flag is set directly in `People`.
    people.merge({ userId: suspendedUser, isUnavailable: true });
    const footprints = await openFootprints();
    await expect.poll(() => footprints.users).toEqual([]);
    // The blocked user is removed from the phone, the suspended one isn't.
    await expect.poll(() => readFootprints(services, 'user')).toMatchObject([{ user_id: suspendedUser }]);
  });

  it('hides a user as soon as they are blocked', async () => {
    const { people, openFootprints } = await start({ users: [otherUser] });
    const footprints = await openFootprints();
    people.patch({ userId: otherUser, isBlocking: true });
    // No polling is needed, because `users` filters by the current state of `People` whenever that
    // state changes.
    expect(footprints.users).toEqual([]);
  });

  it('drops the user’s own post after the user has deleted the post', async () => {
    const { services, openFootprints } = await start({ posts: [1, 2] });
    await postStoreOf(services).delete(1);
    // The storage must be up to date before `openFootprints` reads it in the next step.
    await expect.poll(() => readFootprints(services, 'post')).toMatchObject([{ post_id: 2 }]);
    expect((await openFootprints()).posts).toMatchObject([{ post_id: 2 }]);
  });

  it('drops another user’s post after its author has deleted the post', async () => {
    const { services, openFootprints } = await start({ posts: [2] });
    const footprints = await openFootprints();
    // The post is still listed, because the app hasn't asked the server about it yet. The stored
    // entry alone doesn't tell that the post was deleted.
    expect(footprints.posts).toHaveLength(1);
    await postStoreOf(services).loadDetail(2);
    // The getter asks the post store again, so the post disappears without a second call of
    // `ready`.
    expect(footprints.posts).toEqual([]);
  });
});
