/*
 * Checks how the controller of a user's page loads, caches and updates what it shows. Most tests
 * open the page through `openTestHome`, change the fake server's reply or the shared people store,
 * and then look at the controller's state and the list of server calls. That list starts empty
 * once the page is open, so it holds just what the test itself caused. The tests of received likes
 * run against `AppWorld` instead. Replies are held back with promises wherever the order of events
 * matters.
 */
import { Code, ConnectError } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { Post, PostStatus, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';

import { UserStatus } from '@/api/schema/gen/user/v1/user_pb';
import { createDeferred } from '@/app/createDeferred';
import { navigator } from '@/app/navigation/Navigator';
import { openController } from '@/app/navigation/testPage';
import type { Services } from '@/app/services';
import { SessionScope } from '@/app/session/SessionScope';
import { addFootprint, readFootprints } from '@/app/stores/footprints';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { relativeTimeText } from '@/app/timeLabels';
import { syncServerClock } from '@/device/serverClock';
import { AppWorld, eventually } from '@/test/testWorld';
import { overlay } from '@/ui_kit/feedback/overlay';
import { deletedUserId, lockedAlbum, openTestHome, owner, signedInUser, unlockedAlbum } from './openTestHome';
import { toggleFollow } from './toggleFollow';
import { UserHomeController } from './UserHomeController';

const HOUR_MS = 60 * 60_000;

beforeEach(() => {
  // Otherwise a toast from an earlier test could fail the check that a deleted account causes no
  // message.
  overlay.closeToast();
});
afterEach(() => {
  // Some tests open dialogs or a viewer. A layer left open would be `navigator.top` in the next
  // test.
  for (const layer of navigator.openLayers) navigator.close(layer);
});

describe('the history of visited profiles', () => {
  const footprintIds = async (services: Services) =>
    (await readFootprints(services, 'user')).map(({ user_id }) => user_id);

  it('contains a user after a visit to their profile', async () => {
    const { services } = await openTestHome();
    await expect.poll(() => footprintIds(services)).toEqual([owner.userId]);
  });

  it('doesn’t contain a profile that arrives after another user has logged in', async () => {
    // The page starts on a deleted account, so that opening it adds no footprint. The owner's
    // profile is requested later, under a delay that the test controls.
    const { services, home, server } = await openTestHome({ userId: deletedUserId });
    const response = createDeferred();
    server.profileDelay = response.promise;
    home.profile.setPage({ userId: owner.userId });
    const loading = home.load();
    // The request has to be under way before the session changes. Otherwise the test wouldn't
    // cover a reply that arrives too late.
    await expect.poll(() => server.calls).toContain('homepage');
    // Imitates a change of account: the old session is aborted and replaced, and user 8 is signed
    // in. The reply for the previous user is released after that.
    services.currentUser.session.abort();
    services.currentUser.session = new SessionScope();
    await services.currentUser.setUserId(8);
    response.resolve();
    await loading;
    expect(await footprintIds(services)).toEqual([]);
  });

  it('doesn’t contain the user’s own profile', async () => {
    const { services } = await openTestHome({ userId: signedInUser.userId });
    expect(await footprintIds(services)).toEqual([]);
  });

  it('drops a deleted account when the user tries to open its profile', async () => {
    const { services, home } = await openTestHome({ userId: deletedUserId });
    // Puts the account into the history by hand, as if it had been visited before its deletion.
    await addFootprint(services, 'user', { user_id: deletedUserId });
    await home.load();
    await expect.poll(() => footprintIds(services)).toEqual([]);
  });

  it('takes the time of a visit from the server’s clock, not from the phone’s', async () => {
    // The server's clock is set 6 hours ahead of the phone's. A visit stamped with the phone's
    // time would look 6 hours old instead of recent.
    syncServerClock(new Date(Date.now() + 6 * HOUR_MS).toUTCString());
    // Registered before anything can fail, so the shifted clock doesn't reach later tests.
    onTestFinished(() => void syncServerClock(new Date().toUTCString()));
    const { services } = await openTestHome();
    await expect.poll(() => readFootprints(services, 'user')).toHaveLength(1);
    const [visit] = await readFootprints(services, 'user');
    expect(relativeTimeText(visit!.timestamp)).toBe('刚刚');
  });
});

describe('a visit to another user’s page', () => {
  it('is counted only once, even if the visitor briefly leaves the app', async () => {
    const { countVisits, enterState } = await openTestHome({ profile: lockedAlbum });
    const leaveBriefly = () => {
      enterState('hidden');
      enterState('resumed');
    };
    // The visit made by `openTestHome` isn't included in the result, so 0 means that the action
    // caused no further one.
    expect(await countVisits(leaveBriefly)).toBe(0);
  });

  it('is counted only once, even if the visitor returns from another page', async () => {
    const { countVisits, cover, uncover } = await openTestHome();
    const openChat = () => {
      cover();
      uncover();
    };
    expect(await countVisits(openChat)).toBe(0);
  });

  it('is counted only once, even if the visitor blocks the page’s owner', async () => {
    const { countVisits, people, server } = await openTestHome();
    const block = () => {
      // The server and the local store are changed together, so a reload of the profile would
      // agree with the block instead of reverting it.
      server.profile = { isBlocking: true };
      people.patch({ userId: owner.userId, isBlocking: true });
    };
    expect(await countVisits(block)).toBe(0);
  });

  it('is counted only once, even if the visitor opens and closes a photo there', async () => {
    const { countVisits, cover, uncover } = await openTestHome({ profile: lockedAlbum });
    const viewPhoto = () => {
      // The viewer is a layer of its own, opened and closed while the page is covered. The promise
      // for its result isn't needed here.
      void navigator.openLayer({ kind: 'viewer' });
      cover();
      navigator.close();
      uncover();
    };
    expect(await countVisits(viewPhoto)).toBe(0);
  });

  it('is reported to the server only after the visitor’s new incognito setting is saved', async () => {
    const { home, services, server } = await openTestHome();
    server.ignoresIncognito = true;
    // The change is queued but not awaited. The load that follows has to deal with the unsaved
    // setting itself.
    void mutationQueueOf(services).mutate('privacy', 'StealthMode', { from: false, to: true });
    await home.load();
    // While the setting can't be saved, the profile isn't requested at all, since the request
    // would count as a visit without incognito. The load fails instead.
    expect(server.calls).not.toContain('homepage');
    expect(home.hasFailed).toBe(true);

    server.ignoresIncognito = false;
    await home.load();
    // Compares just the last three calls, because the failed attempt may have left calls of its
    // own before them.
    expect(server.calls.slice(-3)).toEqual(['incognito', 'homepage', 'posts']);
  });
});

describe('the page of another user', () => {
  it('shows a deleted account as unavailable, without an error message', async () => {
    const { home } = await openTestHome({ userId: deletedUserId });
    expect(home.profile.isUnavailable).toBe(true);
    expect(home.hasFailed).toBe(false);
    expect(overlay.toast).toBeUndefined();
  });

  it.each([
    ['that the previous page showed', '1.2km', '1.2km'],
    ['from the server if the previous page showed none', '', '3km'],
  ])('shows the distance %s', async (_, distance, expected) => {
    const { home, people } = await openTestHome({ distance });
    expect(home.profile.distance).toBe(expected);
    // In both cases the shared store takes the server's 3km. Just the open page keeps the 1.2km
    // that the visitor has already seen.
    expect(people.get(owner.userId).distance).toBe('3km');
  });

  it('shows no distance if the page’s owner has hidden their distance', async () => {
    const { home, server } = await openTestHome({ distance: '1.2km' });
    // An empty distance from the server overrides the one passed in by the previous page, unlike a
    // different distance, which doesn't.
    server.profile = { distance: '' };
    await home.load();
    expect(home.profile.distance).toBe('');
  });

  it('refreshes the profile and the distance when the visitor reopens the page from a chat', async () => {
    const { home, server, cover, uncover } = await openTestHome({ profile: lockedAlbum, distance: '1.2km' });
    cover();
    server.profile = { ...lockedAlbum, intro: '刚写的' };
    // The page gets its new parameters while it is still covered, and refreshes when it is
    // uncovered.
    home.onReopen({ userId: owner.userId, distance: '200m' });
    uncover();
    await expect.poll(() => home.profile.details?.intro).toBe('刚写的');
    expect(home.profile.distance).toBe('200m');
    // Sorted, so that the order of the two requests doesn't matter. One call of each kind shows
    // that reopening and uncovering together cause a single refresh.
    expect(server.calls.toSorted()).toEqual(['homepage', 'posts']);
  });

  it('isn’t marked as failed by an old request that fails after a newer one has succeeded', async () => {
    const { home, server } = await openTestHome();
    const oldRequest = createDeferred();
    server.profileDelay = oldRequest.promise;
    const oldLoad = home.load();
    // Waits until the first request has reached the server and is held there. Replacing the delay
    // below then affects just the second request.
    await expect.poll(() => server.calls).toEqual(['homepage']);
    server.profileDelay = Promise.resolve();
    await home.load();
    // The old request fails after the newer one has finished, so its error must not overwrite the
    // newer result.
    oldRequest.reject(new ConnectError('', Code.Internal));
    await oldLoad;
    expect(home.hasFailed).toBe(false);
  });

  it('counts the visitor as a follower after a tap on the follow button', async () => {
    const { home } = await openTestHome();
    expect(home.followCounts.reply?.followerCount).toBe(0);
    await home.toggleFollow();
    await expect.poll(() => home.followCounts.reply?.followerCount).toBe(1);
  });

  it('reloads after the visitor has unblocked the page’s owner', async () => {
    const { people, server } = await openTestHome();
    people.patch({ userId: owner.userId, isBlocking: true });
    await people.unblock(owner.userId);
    // The exact list also shows that marking the owner as blocked sends nothing by itself. The
    // reload follows the unblocking.
    await expect.poll(() => server.calls).toEqual(['unblock', 'homepage', 'posts']);
  });

  it('doesn’t replace the full-size avatar with a thumbnail of the same picture', async () => {
    const { home, people } = await openTestHome({ profile: { avatar: 'https://quon/face.jpg' } });
    // The address differs from the full-size one just in its query, so it counts as the same
    // picture and the better version stays.
    people.merge({ userId: owner.userId, avatar: 'https://quon/face.jpg?x-oss-process=small' });
    expect(home.profile.fullSizeAvatar).toBe('https://quon/face.jpg');
    // Here the path differs, so the avatar really has changed. The thumbnail is used even though
    // no full-size address is known yet.
    people.merge({ userId: owner.userId, avatar: 'https://quon/newer.jpg?x-oss-process=small' });
    expect(home.profile.fullSizeAvatar).toBe('https://quon/newer.jpg?x-oss-process=small');
  });

  it('doesn’t treat a double tap on the follow button as an unfollow', async () => {
    const { home, people } = await openTestHome();
    // Person 4 is already followed without a recent tap, which makes them the counterexample to
    // the owner.
    people.merge({ userId: 4, isFollowing: true });
    await home.toggleFollow();
    // Comes right after the tap that followed the owner, so it is ignored and no confirmation
    // opens.
    await home.toggleFollow();
    expect(navigator.top?.kind).not.toBe('dialog');
    // The protection covers just a follow that was tapped a moment ago. For person 4 the
    // confirmation appears at once.
    const unfollowing = toggleFollow(people, 4);
    expect(navigator.top?.kind).toBe('dialog');
    // Answers the confirmation with no. The pending call can then finish, and the person stays
    // followed.
    navigator.close(navigator.top!, false);
    await unfollowing;
  });

  it('lets the visitor unfollow the owner even after the phone’s clock was set back', async () => {
    const { home } = await openTestHome();
    // The follow happens at a time 8 hours ahead. Once the clock is restored, the time since that
    // tap is negative, which must not pass for a quick second tap.
    const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 8 * HOUR_MS);
    await home.toggleFollow();
    now.mockRestore();
    const unfollowing = home.toggleFollow();
    expect(navigator.top?.kind).toBe('dialog');
    navigator.close(navigator.top!, false);
    await unfollowing;
  });
});

describe('the number of likes that a user has received', () => {
  /** Opens the page of a user who has published a post. */
  async function openPageWithPost() {
    const world = await AppWorld.start();
    onTestFinished(() => world.end());
    const [author, visitor] = [world.person('本'), world.person('安')];
    const { postId } = await world.client(Post, author).publish({ content: '早上好' });
    // Approves the post, so that the visitor can receive it.
    world.backend.reviews.decide('post', postId, true);
    const { services } = await world.startApp(visitor);
    const { controller: home } = openController(
      () => new UserHomeController(services, { userId: author.id }),
    );
    // The page loads its posts on its own after opening. The test can't like the post before it is
    // there.
    await eventually(() => expect(home.posts.post(postId)).toBeDefined());
    return {
      world,
      services,
      home,
      like: (isLiked: boolean) => home.posts.like(postId, isLiked),
      likesReceived: () => home.profile.details?.likedCount,
    };
  }

  it('includes the visitor’s new like immediately, and also after a reload', async () => {
    const { home, like, likesReceived } = await openPageWithPost();
    expect(likesReceived()).toBe(0);
    like(true);
    expect(likesReceived()).toBe(1);
    // The reloaded count may already contain the like. The result must stay 1 and not become 2 by
    // adding the local like again.
    await home.load();
    expect(likesReceived()).toBe(1);
    like(false);
    expect(likesReceived()).toBe(0);
  });

  it('drops again if the server refuses the visitor’s like', async () => {
    const { world, services, like, likesReceived } = await openPageWithPost();
    world.backend.faults.add({ path: '/feed.v1.Post/LikePost', code: Code.FailedPrecondition });
    like(true);
    // Waits for the queue to send the like and get the refusal. Until then the count would still
    // include it.
    await mutationQueueOf(services).flush('like');
    expect(likesReceived()).toBe(0);
  });
});

describe('a banned user', () => {
  it('is hidden from lists until the ban ends', async () => {
    const { home, people, server } = await openTestHome({ profile: { status: UserStatus.FrozenUser } });
    expect(home.profile.isUnavailable).toBe(true);
    expect(people.isHidden(owner.userId)).toBe(true);

    // The ban is lifted on the server first. The person becomes visible in lists again once a load
    // brings the new status.
    server.profile = { status: UserStatus.NormalUser };
    await home.load();
    expect(people.isHidden(owner.userId)).toBe(false);
  });
});

describe('a cached profile', () => {
  it('hides private photos until the server confirms that the visitor may see them', async () => {
    const { home, openAgain, server } = await openTestHome({ profile: unlockedAlbum });
    expect(home.album.photos).toEqual(unlockedAlbum.privateAlbum);
    let sendProfile = () => {};
    // Keeps the function that resolves the promise, so the test can release the reply later. The
    // empty function above lets TypeScript treat the variable as assigned.
    server.profileDelay = new Promise((resolve) => {
      sendProfile = resolve;
    });

    const later = openAgain();
    await expect.poll(() => later.profile.details).toMatchObject({ nickname: owner.nickname });
    // The reply is still held back, so these details come from the cache. The photo addresses are
    // replaced by an empty one, and saving pictures is prevented until the server answers.
    expect(later.profile.details).toMatchObject({ privateAlbum: [''], preventSaveAvatarAlbum: true });

    sendProfile();
    await expect.poll(() => later.album.photos).toEqual(unlockedAlbum.privateAlbum);
  });

  it('isn’t shown if its owner has blocked the visitor', async () => {
    const { openAgain, services, server } = await openTestHome({ profile: { isBlocked: true } });
    // The cached follower count serves as a signal. Once it appears on the page, the cache has
    // been read, so missing details mean that they were withheld and not that they are still
    // loading.
    await services.cache.cacheReplyJson('relation_count_3', { followerCount: 5 });
    server.profileDelay = new Promise(() => {});
    const later = openAgain();
    await expect.poll(() => later.followCounts.reply?.followerCount).toBe(5);
    expect(later.profile.details).toBeUndefined();
  });

  it('is removed from the phone after the profile’s owner has deleted the account', async () => {
    const { home, services, server } = await openTestHome();
    const readCached = () => services.cache.readMap('userhome_3');
    // The profile has to be in the cache before the deletion. Otherwise the final check would also
    // pass if nothing had ever been stored.
    await expect.poll(readCached).toBeDefined();
    server.isOwnerDeleted = true;
    await home.load();
    expect(await readCached()).toBeUndefined();
  });
});

describe('the posts on a user’s page', () => {
  it('are reloaded when the visitor returns to the app after several hours', async () => {
    const { home, people, server, enterState } = await openTestHome();
    people.merge({ userId: owner.userId, onlineTime: '在线' });
    enterState('hidden');
    // The clock is ahead just while the app resumes, which makes the absence look 8 hours long.
    const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 8 * HOUR_MS);
    enterState('resumed');
    now.mockRestore();
    // Resuming reloads the posts but not the profile, because a profile request would count as
    // another visit.
    await expect.poll(() => server.calls).toEqual(['posts']);
    // Without another visit, the app doesn't know whether the user is still online.
    expect(home.profile.person.onlineTime).toBe('');
    await home.load();
    expect(server.calls).toEqual(['posts', 'homepage', 'posts']);
  });

  it('are loaded again after a failure, without another visit to the profile', async () => {
    const { home, server } = await openTestHome();
    server.refusesPosts = true;
    await home.load();
    expect(home.hasFailed).toBe(true);

    server.refusesPosts = false;
    // Empties the list in place, so the check below sees just the calls that the retry makes.
    server.calls.length = 0;
    await home.retry();
    expect(home.hasFailed).toBe(false);
    // The profile had loaded successfully, so the retry repeats just the part that failed.
    expect(server.calls).toEqual(['posts']);
  });

  it('are reloaded when the visitor follows the author, to include posts for followers', async () => {
    const { people, server } = await openTestHome();
    await people.follow(owner.userId);
    // The follow comes first, because the server has to know about it before it can include posts
    // for followers.
    await expect.poll(() => server.calls).toEqual(['follow', 'posts']);
  });

  it('disappear from the page’s photo grid when the visitor loses access to the posts', async () => {
    const post = { author: owner, images: [{ url: 'https://cdn.test/1.jpg' }], isFollowing: true };
    const [publicPost, followersPost] = [1, 2];
    const { home, people } = await openTestHome({
      profile: { isFollowing: true },
      posts: [
        { ...post, postId: publicPost },
        { ...post, postId: followersPost, visible: PostVisible.ONLY_FOLLOWERS },
      ],
    });
    const postsWithPhotos = () => home.media.map(({ postId }) => postId);
    expect(postsWithPhotos()).toEqual([publicPost, followersPost]);
    // A change in the people store alone is enough: the followers' post leaves the grid without a
    // reload.
    people.patch({ userId: owner.userId, isFollowing: false });
    expect(postsWithPhotos()).toEqual([publicPost]);
    // The grid also follows the status of a single post, so a recycled post disappears and the
    // grid becomes empty.
    home.posts.patch(publicPost, { status: PostStatus.RECYCLED_BY_AUTHOR });
    expect(postsWithPhotos()).toEqual([]);
  });
});

describe('the user’s own profile', () => {
  it('shows the cached private photos until the server answers', async () => {
    const { services, server, openAgain } = await openTestHome({ userId: signedInUser.userId });
    // Writes the cached reply by hand, with private photos in it. For another user's profile these
    // would be blanked, but the user's own are shown.
    await services.cache.cacheReplyJson('userhome_7', { ...signedInUser, ...lockedAlbum });
    // The promise never settles, so whatever the page shows must come from the cache.
    server.profileDelay = new Promise(() => {});
    const { album } = openAgain();
    await expect.poll(() => album.photos).toEqual(lockedAlbum.privateAlbum);
  });

  it('shows an edit immediately, and undoes the edit if the server refuses', async () => {
    const { home, services, server } = await openTestHome({ userId: signedInUser.userId });
    server.refusesChanges = true;
    const saving = mutationQueueOf(services).mutate('profile', signedInUser.userId, {
      from: { height: 0 },
      to: { height: 180 },
    });
    // The new height is visible before the request has finished, and it is merged into the other
    // details: the nickname is still there.
    expect(home.profile.details).toMatchObject({ nickname: signedInUser.nickname, height: 180 });
    // A refused change resolves to false instead of throwing. By then the height is back at its
    // earlier value of 0.
    expect(await saving).toBe(false);
    expect(home.profile.details).toMatchObject({ height: 0 });
  });
});
