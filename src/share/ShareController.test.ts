/*
 * Runs ShareController against an AppWorld that is started afresh for each test, with the
 * clipboard, the link request or WeChat replaced by stubs. createShare builds a controller with a
 * fixed card and link, and each test overrides just the options it is about. Most tests call
 * copyLink without ready, so the controller has to load the link by itself. The last two control
 * time instead: one holds back requests to the backend, the other moves a fake clock.
 */
import type { Interceptor } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { FeedPost } from '@/api/client/feed';
import { PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { createDeferred } from '@/app/createDeferred';
import type { Services } from '@/app/services';
import { ShareClubContent } from '@/im/contents';
import { AppWorld, eventually } from '@/test/testWorld';
import { overlay } from '@/ui_kit/feedback/overlay';
import { ShareController, type ShareOptions } from './ShareController';

const link = { subject: '早', content: '', image: 'https://cdn.test/1.jpg', url: 'https://quon.test/p/1' };

/**
 * The overrides are spread last, so they replace the defaults. With fetchLink overridden, for
 * example, the card stays the same.
 */
const createShare = (services: Services, options: Partial<ShareOptions> = {}) =>
  new ShareController(services, {
    createCard: () => ShareClubContent.create({ id: 4, name: '橘猫咖啡' }),
    fetchLink: async () => link,
    ...options,
  });

let world: AppWorld;
/**
 * The parameter is declared so that `lastCall![0]` has a type. All tests share this mock, so it is
 * reset after each one. Otherwise toHaveBeenCalledOnce would also count the copies of earlier
 * tests.
 */
const writeText = vi.fn(async (_text: string) => {});

beforeEach(async () => {
  world = await AppWorld.start();
  // This replaces the whole global object, so nothing but the clipboard can be found on it until
  // the stubs are removed.
  vi.stubGlobal('navigator', { clipboard: { writeText } });
});
afterEach(async () => {
  vi.unstubAllGlobals();
  writeText.mockReset();
  await world.end();
});

describe('copying a link to share', () => {
  let services: Services;
  beforeEach(async () => {
    ({ services } = await world.startApp(world.person('安')));
  });

  it('puts a text with the link on the clipboard', async () => {
    expect(await createShare(services).copyLink()).toBe(true);
    expect(writeText.mock.lastCall![0]).toContain(link.url);
  });

  // Without a link, explainRefusal receives undefined. With a link that canShareLink rejects, it
  // receives that link, so the user can be told a different reason.
  it.each([
    [
      'the server can’t be reached',
      { options: { fetchLink: async () => undefined }, refusedLink: undefined },
    ],
    ['the link isn’t approved', { options: { canShareLink: () => false }, refusedLink: link }],
  ])('is refused with an explanation if %s', async (_, { options, refusedLink }) => {
    const explainRefusal = vi.fn();
    expect(await createShare(services, { ...options, explainRefusal }).copyLink()).toBe(false);
    // Comparing the whole list of calls checks the argument and also that the user is told exactly
    // once.
    expect(explainRefusal.mock.calls).toEqual([[refusedLink]]);
    expect(writeText).not.toHaveBeenCalled();
  });

  it('requests the link again if the last request failed', async () => {
    // fetchLink reads this variable at each request, so the same controller fails first and
    // succeeds later. Its link is still undefined after the failure, which makes the second
    // copyLink load again.
    let isReachable = false;
    const share = createShare(services, { fetchLink: async () => (isReachable ? link : undefined) });
    expect(await share.copyLink()).toBe(false);
    isReachable = true;
    expect(await share.copyLink()).toBe(true);
  });

  it('reports a failure if the browser denies access to the clipboard', async () => {
    // Browsers deny access to the clipboard if the link arrives long after the tap.
    vi.stubGlobal('document', Object.assign(new EventTarget(), { execCommand: () => false }));
    // Only the next write is rejected. The link itself is fine here, so the false comes from the
    // catch in withLink and not from a refusal.
    writeText.mockRejectedValueOnce(new DOMException('', 'NotAllowedError'));
    expect(await createShare(services).copyLink()).toBe(false);
  });
});

it('a cached link to a post can’t be shared once the post is private', async () => {
  // Every request waits for the promise that this variable holds when the request starts. A
  // resolved promise lets requests through, and a pending one holds them back.
  let delay = Promise.resolve();
  const delayRequests: Interceptor = (next) => async (call) => {
    await delay;
    return next(call);
  };
  const { services } = await world.startApp(world.person('安'), { interceptors: [delayRequests] });
  const { postId } = (await FeedPost.publish({ content: '早' }))!;
  // Each call makes a new controller whose link is undefined at first, as when the user opens the
  // sheet again. Only the cached reply carries over from one to the next.
  const openSheet = () => {
    const share = createShare(services, { fetchLink: () => FeedPost.sharePost(postId) });
    share.ready();
    return share;
  };
  // This first copy also leaves a reply in the cache, which the second sheet needs.
  expect(await openSheet().copyLink()).toBe(true);

  world.backend.posts.all.patch(postId, { visible: PostVisible.PRIVATE });
  const pendingRequest = createDeferred();
  delay = pendingRequest.promise;
  const share = openSheet();
  // The request is still held back, so a link that can be shared at this point can only be the
  // cached one.
  await eventually(() => expect(share.canShareLink).toBe(true));
  // Copying has to start before the request is released. loadShareableLink then sees that
  // linkRequest is running and waits for it, although a cached link is already there.
  const copying = share.copyLink();
  pendingRequest.resolve();
  expect(await copying).toBe(false);
  expect(share.canShareLink).toBe(false);
  // The one call comes from the first sheet. The second wrote nothing.
  expect(writeText).toHaveBeenCalledOnce();
});

it('a link is shared to WeChat without a picture if the picture takes too long to load', async () => {
  const { services } = await world.startApp(world.person('安'));
  const shareWebPage = vi.fn(async () => {});
  Object.assign(services.device.weChat, { isWeChatInstalled: async () => true, shareWebPage });
  // This promise never settles, so only the timeout in createWeChatThumbnail can end the wait for
  // the picture.
  const openMedia = () => new Promise<never>(() => {});
  // The clock is replaced after the app has started but before sharing begins, because the timeout
  // has to be created with the fake setTimeout.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const sharing = createShare({ ...services, openMedia }).shareToWeChat('chat');
  await vi.waitFor(() => expect(overlay.loading.isRunning).toBe(true));
  // This equals TIMEOUT_MS in createWeChatThumbnail, so its timer fires without a real wait of
  // three seconds.
  await vi.advanceTimersByTimeAsync(3000);
  await sharing;
  vi.useRealTimers();
  // toMatchObject compares just the listed fields, so the title, description and scene may have
  // any value.
  expect(shareWebPage.mock.calls).toMatchObject([[{ url: link.url, thumbnail: undefined }]]);
  expect(overlay.loading.isRunning).toBe(false);
});
