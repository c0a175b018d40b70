import type { MessageInitShape } from '@bufbuild/protobuf';
import { Code, ConnectError } from '@connectrpc/connect';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Post, type PostPublicInfoSchema, PostStatus, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { User as ImUser } from '@/api/schema/gen/im/v1/im_pb';
import { Blacklist, Relation, Setting } from '@/api/schema/gen/sns/v1/sns_pb';
import { AlbumPermission, User, UserStatus } from '@/api/schema/gen/user/v1/user_pb';
import { navigator } from '@/app/navigation/Navigator';
import { openController } from '@/app/navigation/testPage';
import { addFootprint, readFootprints } from '@/app/stores/footprints';
import { nextTimestamp } from '@/app/sync/logicalClock';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { relativeTimeText } from '@/app/timeLabels';
import { syncServerClock } from '@/device/serverClock';
import type { MessageRecord } from '@/im/client/store/records';
import { AlbumUnlockedContent, type MessageContent, TextContent } from '@/im/contents';
import { imOf } from '@/im/service/imOf';
import { sendWithErrorToast } from '@/im/service/sendWithErrorToast';
import { AppWorld, eventually } from '@/im/service/testWorld';
import { peopleOf } from '@/people/People';
import { startTestApp } from '@/start/startTestApp';
import { overlay } from '@/ui_kit/feedback/overlay';
import { AlbumSettingsController } from '../album/AlbumSettingsController';
import { privateAlbumOf } from '../album/PrivateAlbum';
import { UserPostsController } from '../posts/UserPostsController';
import { joinedSinceLabel } from './joinedSinceLabel';
import { UserHomeController } from './UserHomeController';

vi.mock('@/im/service/sendWithErrorToast', () => ({ sendWithErrorToast: vi.fn() }));

const people = { 3: { userId: 3, imUid: 'quon-3', nickname: '南风', age: 27, distance: '3km' } };

async function openHome(userId: number, distance?: string) {
  const server = {
    refuses: false,
    isGone: false,
    isDeaf: false,
    album: {},
    posts: [] as MessageInitShape<typeof PostPublicInfoSchema>[],
    silence: Promise.resolve(),
    calls: [] as string[],
  };
  const hear = (what: string) => () => {
    server.calls.push(what);
    return {};
  };
  const refuse = () => {
    if (server.refuses) throw new ConnectError('不行', Code.FailedPrecondition);
    return {};
  };
  const { services, enterState } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
    backEnd: (router) => {
      router.service(User, {
        async getHomepage({ sourceId }) {
          await server.silence;
          if (sourceId === 7) return { userId: 7, nickname: '浩然' };
          hear('homepage')();
          if (sourceId !== 3 || server.isGone) throw new ConnectError('该用户不存在', Code.NotFound);
          return { ...people[3], ...server.album };
        },
        getInfo: () => ({}),
        updateInfo: refuse,
      });
      router.service(ImUser, { removeBlacklist: () => ({}) });
      router.service(Blacklist, { delete: hear('unblock') });
      router.service(Relation, { follow: hear('follow') });
      router.service(Setting, {
        updateUserPrivacySetting() {
          hear('incognito')();
          if (server.isDeaf) throw new ConnectError('', Code.DeadlineExceeded);
          return {};
        },
      });
      router.service(Post, { getListByUser: () => ({ ...hear('posts')(), list: server.posts }) });
      router.service(AlbumPermission, {
        addAllowedUser: refuse,
        deleteAllowedUser: refuse,
        getAllowedUserList: () => ({ list: [people[3]] }),
      });
    },
  });
  const receive = (body: MessageContent) =>
    imOf(services).events.newMessages.notify([{ fromUid: 'quon-3', body } as MessageRecord], 'live');
  const { controller: home, ...page } = openController(
    () => new UserHomeController(services, { userId, distance }),
  );
  return { services, home, ...page, server, receive, enterState, people: peopleOf(services) };
}

beforeEach(() => {
  overlay.closeToast();
});
afterEach(() => {
  for (const layer of navigator.openLayers) navigator.close(layer);
  vi.useRealTimers();
});

it('stores visits to other users in the footprints, and removes those to deleted accounts', async () => {
  for (const [userId, visited] of [
    [3, [3, 9]],
    [7, [9]],
    [9, []],
  ] as const) {
    const { home, services } = await openHome(userId);
    await addFootprint(services, 'user', { user_id: 9 });
    await home.load();
    const visits = async () => (await readFootprints(services, 'user')).map(({ user_id }) => user_id);
    await expect.poll(visits).toEqual(visited);
  }
});

it('stores the time of a visit by the server’s clock if the phone’s clock is slow', async () => {
  syncServerClock(new Date(Date.now() + 6 * 3_600_000).toUTCString());
  const { home, services } = await openHome(3);
  await home.load();
  const [visit] = await readFootprints(services, 'user');
  expect(relativeTimeText(visit!.timestamp)).toBe('刚刚');
  syncServerClock(new Date().toUTCString());
});

it('marks a deleted account as unavailable, and prefers the distance that the previous page has shown', async () => {
  const { home } = await openHome(9);
  await home.load();
  expect([home.isUnavailable, home.hasFailed, overlay.toast]).toEqual([true, false, undefined]);
  for (const [told, shown] of [
    ['1.2km', '1.2km'],
    ['', '3km'],
  ]) {
    const met = await openHome(3, told);
    await met.home.load();
    expect([met.home.distance, met.people.get(3).distance]).toEqual([shown, '3km']);
    // The owner has hidden their distance in the meantime.
    met.server.album = { distance: '' };
    await met.home.load();
    expect(met.home.distance).toBe('');
  }
});

it('gives another user access to the album only if the server confirms it', async () => {
  const { home, server } = await openHome(3);
  await home.load();
  const isOpen = () => home.homepage?.allowedAlbumPermission;
  server.refuses = true;
  await home.album.allow(true);
  expect(isOpen()).toBe(false);
  server.refuses = false;
  await home.album.allow(true);
  expect([isOpen(), overlay.toast?.text]).toEqual([true, '已对其开放隐私相册']);
});

it('updates the list of allowed users when access is given or ended on a profile', async () => {
  const { home, services } = await openHome(3);
  const { controller: allowed, uncover } = openController(() => new AlbumSettingsController(services));
  await expect.poll(() => allowed.allowedPeople.items).toEqual([3]);
  await home.album.allow(false);
  uncover();
  expect(allowed.allowedPeople.items).toEqual([]);
  await home.album.allow(true);
  await expect.poll(() => allowed.allowedPeople.items).toEqual([3]);
});

it('sends one album request per day, and another one only if the first failed', async () => {
  const { home, server } = await openHome(3);
  await home.load();
  overlay.closeToast();
  const send = vi.mocked(sendWithErrorToast).mockResolvedValue(true).mockResolvedValueOnce(false);
  const ask = async () => {
    const asking = home.album.request();
    navigator.close(navigator.top!, true);
    await asking;
    return [send.mock.calls.length, overlay.toast?.text];
  };
  expect(await ask()).toEqual([1, undefined]);
  expect(await ask()).toEqual([2, '已申请']);
  expect(await ask()).toEqual([2, '已申请']);

  // The owner opens the album while the visitor is still on the page.
  overlay.closeToast();
  server.album = { privateAlbum: ['one.jpg'], albumPermission: true };
  const asking = home.album.request();
  await expect.poll(() => home.album.isOpen).toBe(true);
  navigator.close(navigator.top!, true);
  await asking;
  expect(overlay.toast).toBeUndefined();
});

it('allows to unfollow right after following, even if the phone’s clock was set back', async () => {
  const { home } = await openHome(3);
  await home.load();
  const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 8 * 3_600_000);
  await home.toggleFollow();
  now.mockRestore();
  const before = navigator.top;
  const ending = home.toggleFollow();
  expect(navigator.top).not.toBe(before);
  navigator.close(navigator.top!, false);
  await ending;
});

it('counts no visit when the user closes a photo, and notices that the album was opened in the meantime', async () => {
  const { home, server, receive, cover, uncover } = await openHome(3);
  server.album = { privateAlbum: ['one.jpg'] };
  await home.load();
  server.calls.length = 0;
  void navigator.openLayer({ kind: 'viewer' });
  cover();
  navigator.close();
  uncover();
  await home.load();
  expect(server.calls.filter((what) => what === 'homepage')).toHaveLength(1);

  void navigator.openLayer({ kind: 'viewer' });
  cover();
  server.album = { privateAlbum: ['one.jpg'], albumPermission: true };
  receive(AlbumUnlockedContent.create());
  await expect.poll(() => home.album.isOpen).toBe(true);
});

it('counts a visit when the user returns from another page or hears that the album is open, but not otherwise', async () => {
  const { home, server, receive, enterState, cover, uncover } = await openHome(3);
  server.album = { privateAlbum: ['one.jpg'] };
  await home.load();
  vi.mocked(sendWithErrorToast).mockResolvedValue(true);
  const asking = home.album.request();
  navigator.close(navigator.top!, true);
  await asking;

  const visitsAfter = async (event: () => void) => {
    await home.load();
    server.calls.length = 0;
    event();
    await home.load();
    return server.calls.filter((what) => what === 'homepage').length - 1;
  };
  const lookAtPhone = () => {
    enterState('hidden');
    enterState('resumed');
  };
  const hearOfAlbum = () => receive(AlbumUnlockedContent.create());
  expect(await visitsAfter(lookAtPhone)).toBe(0);
  expect(await visitsAfter(() => receive(TextContent.create({ text: '早' })))).toBe(0);
  cover();
  expect(await visitsAfter(hearOfAlbum)).toBe(0);
  uncover();
  await home.load();
  server.album = { privateAlbum: ['one.jpg'], albumPermission: true };
  hearOfAlbum();
  await expect.poll(() => home.album.isOpen).toBe(true);

  // The owner may close the album while the visitor is on another page.
  for (const rights of [{ albumPermission: true }, { openPrivateAlbum: true }]) {
    server.album = { privateAlbum: ['one.jpg'], ...rights };
    await home.load();
    expect(home.album.isOpen).toBe(true);
    cover();
    server.album = { privateAlbum: ['one.jpg'] };
    uncover();
    await expect.poll(() => home.album.isOpen).toBe(false);
  }
});

it('closes the album without another visit when its owner ends the access or blocks the visitor', async () => {
  const world = await AppWorld.start();
  const [owner, guest] = [world.person('本'), world.person('安')];
  const { backend } = world;
  backend.users.patchProfile(owner.id, { privateAlbum: ['seed/photos/dahlia.jpg'] });
  const visit = vi.spyOn(backend.visits, 'record');
  const { services, im } = await world.startApp(guest);
  const { controller: home } = openController(() => new UserHomeController(services, { userId: owner.id }));
  const albums = world.call(AlbumPermission, owner);
  const withdraw = () => albums.deleteAllowedUser({ allowedUserId: guest.id });
  const endings = {
    withdraw,
    block: () => world.call(Blacklist, owner).add({ sourceId: guest.id }),
    async withdrawWhileAway() {
      await im.connection.disconnect(false);
      await withdraw();
      await im.ensureStarted();
    },
  };
  for (const [name, end] of Object.entries(endings)) {
    await world.call(Blacklist, owner).delete({ sourceId: guest.id });
    await albums.addAllowedUser({ allowedUserId: guest.id });
    await home.load();
    expect(home.album.isOpen, name).toBe(true);
    visit.mockClear();
    await end();
    await eventually(() => expect(home.album.isOpen, name).toBe(false));
    expect(visit, name).not.toHaveBeenCalled();
  }
  await world.end();
});

it('loads new posts without another visit when the app returns after hours', async () => {
  const { home, people, server, services, enterState } = await openHome(3);
  await home.load();
  const { controller } = openController(
    () => new UserPostsController(services, { userId: 3, hidesLikes: true }),
  );
  await expect.poll(() => controller.posts.loaded).toBe(true);
  people.merge({ userId: 3, onlineTime: '在线' });
  server.calls.length = 0;
  enterState('hidden');
  const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 8 * 60 * 60_000);
  enterState('resumed');
  now.mockRestore();
  // One request from this page, and one from the page with all posts.
  await expect.poll(() => server.calls).toEqual(['posts', 'posts']);
  // The old online status is no longer valid.
  expect(home.person.onlineTime).toBe('');
});

it('reloads the profile when it is opened again from a chat', async () => {
  const { home, server, cover, uncover } = await openHome(3, '1.2km');
  server.album = { privateAlbum: ['one.jpg'] };
  await home.load();
  cover();
  server.album = { privateAlbum: ['one.jpg'], intro: '刚写的' };
  server.calls.length = 0;
  home.onReopen({ userId: 3, distance: '200m' });
  uncover();
  await expect.poll(() => home.homepage?.intro).toBe('刚写的');
  expect(home.distance).toBe('200m');
  expect(server.calls.toSorted()).toEqual(['homepage', 'posts']);
});

it.each([
  ['2025-05-14', '1个月内'],
  ['2025-04-01 20:26', '3个月内'],
  ['2024-05-25', '2年内'],
  ['2023-05-01', '2年以上'],
  ['2025-06-01', ''],
  ['', ''],
])('labels the registration date %j as %j', (date, label) => {
  vi.useFakeTimers({ now: new Date(2025, 4, 20), toFake: ['Date'] });
  expect(joinedSinceLabel(date)).toBe(label);
});

it('shows a cached profile without private photos, and removes it from the cache if the account is deleted', async () => {
  const { home, services, server, people } = await openHome(3);
  server.album = { privateAlbum: ['one.jpg'], albumPermission: true };
  await home.load();
  expect([home.album.isOpen, home.homepage?.privateAlbum]).toEqual([true, ['one.jpg']]);
  server.album = { ...server.album, status: UserStatus.FrozenUser };
  await home.load();
  // A banned user is hidden from lists until the ban ends.
  expect([home.isUnavailable, people.isHidden(3)]).toEqual([true, true]);

  let speak = () => {};
  server.silence = new Promise((resolve) => {
    speak = resolve;
  });
  const { controller: later } = openController(() => new UserHomeController(services, { userId: 3 }));
  await expect.poll(() => later.homepage).toMatchObject({ nickname: '南风' });
  expect(later.homepage).toMatchObject({ privateAlbum: [''], preventSaveAvatarAlbum: true });
  server.album = { ...server.album, status: UserStatus.NormalUser };
  speak();
  await expect.poll(() => later.album.photos).toEqual(['one.jpg']);
  expect(people.isHidden(3)).toBe(false);

  server.isGone = true;
  await later.load();
  expect(await services.cache.readMap('userhome_3')).toBeUndefined();
});

it('shows no cached profile if its owner had blocked the visitor', async () => {
  const { home, services, server } = await openHome(3);
  server.album = { isBlocked: true, intro: 'Moved to Hangzhou' };
  await home.load();
  await services.cache.cacheReplyJson('relation_count_3', { followerCount: 5 });
  server.silence = new Promise(() => {});
  const { controller: later } = openController(() => new UserHomeController(services, { userId: 3 }));
  await expect.poll(() => later.followCounts.reply?.followerCount).toBe(5);
  expect(later.homepage).toBeUndefined();
});

it('visits no profile until the server has confirmed the incognito mode', async () => {
  const { home, services, server } = await openHome(3);
  await vi.waitFor(() => expect(server.calls).toContain('homepage'));
  server.calls.length = 0;
  server.isDeaf = true;
  void mutationQueueOf(services).mutate('privacy', 'StealthMode', true, false);
  await home.load();
  expect([server.calls.includes('homepage'), home.hasFailed]).toEqual([false, true]);
  server.isDeaf = false;
  await home.load();
  expect(server.calls.slice(-3)).toEqual(['incognito', 'homepage', 'posts']);
});

it('loads the profile of a blocked user after the server has confirmed the unblocking', async () => {
  const { home, people, server } = await openHome(3);
  await home.load();
  const { calls } = server;
  people.patch({ userId: 3, isBlocking: true });
  await people.unblock(3);
  await expect.poll(() => calls.at(-1)).toBe('posts');
  expect(calls.slice(calls.indexOf('unblock'))).toEqual(['unblock', 'homepage', 'posts']);
});

it('loads posts for followers after the server has confirmed the new follower', async () => {
  const { home, services, people, server } = await openHome(3);
  const { controller: posts } = openController(() => new UserPostsController(services, { userId: 3 }));
  await home.load();
  await expect.poll(() => posts.posts.loaded).toBe(true);
  server.calls.length = 0;
  await people.follow(3);
  await new Promise((resolve) => setTimeout(resolve, 50));
  // One request from each of the two pages.
  expect(server.calls).toEqual(['follow', 'posts', 'posts']);
});

it('hides photos of posts that were deleted or are visible to followers only', async () => {
  const { home, people, server } = await openHome(3);
  const photo = { author: { userId: 3 }, images: [{ url: 'https://cdn.test/1.jpg' }], isFollowing: true };
  server.posts = [
    { ...photo, postId: 1 },
    { ...photo, postId: 2, visible: PostVisible.ONLY_FOLLOWERS },
  ];
  server.album = { isFollowing: true };
  await home.load();
  const shown = () => home.media.map(({ postId }) => postId);
  expect(shown()).toEqual([1, 2]);
  people.patch({ userId: 3, isFollowing: false });
  expect(shown()).toEqual([1]);
  home.posts.patch(1, { status: PostStatus.RECYCLED_BY_AUTHOR });
  expect(shown()).toEqual([]);
});

it('shows an album that was opened while another page covered the profile', async () => {
  const { home, uncover, server } = await openHome(3);
  server.album = { privateAlbum: ['one.jpg'] };
  await home.load();
  expect(home.album.isOpen).toBe(false);
  server.album = { privateAlbum: ['one.jpg'], albumPermission: true };
  uncover();
  await expect.poll(() => home.album.isOpen).toBe(true);
});

it('shows the user’s own changes at once, and rolls them back if the server refuses', async () => {
  const { home, services, server } = await openHome(7);
  await home.load();
  server.refuses = true;
  const saving = mutationQueueOf(services).mutate('profile', 7, { height: 180 }, { height: 0 });
  expect(home.homepage).toMatchObject({ nickname: '浩然', height: 180 });
  expect(await saving).toBe(false);
  expect(home.homepage).toMatchObject({ height: 0 });

  privateAlbumOf(services).merge(['one.jpg'], nextTimestamp());
  void mutationQueueOf(services).mutate('albumPhoto', 'two.jpg', 'ui/two.jpg', '');
  expect(home.album.photos).toEqual(['one.jpg', 'ui/two.jpg']);
});

it('shows the full-size avatar unless a list has loaded a newer one', async () => {
  const { home, services, server } = await openHome(3);
  server.album = { avatar: 'https://quon/face.jpg' };
  await home.load();
  const inLists = (avatar: string) => peopleOf(services).merge({ userId: 3, avatar });
  inLists('https://quon/face.jpg?x-oss-process=small');
  expect(home.fullSizeAvatar).toBe('https://quon/face.jpg');
  inLists('https://quon/newer.jpg?x-oss-process=small');
  expect(home.fullSizeAvatar).toBe('https://quon/newer.jpg?x-oss-process=small');
});
