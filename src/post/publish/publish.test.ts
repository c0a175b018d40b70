/*
 * Runs publish pages in an app with a fake server, from writing a draft to the request that
 * arrives. `startPhone` builds one app whose pages share its storage, so a second page shows what
 * the first has left behind as a draft. Uploads wait in a shared queue until a test answers them
 * through `nextUpload`, which lets it fail or hold a post at a chosen point. Publishing can go on
 * after `submit` has resolved, so tests wait for `publishProgress` to become inactive or for a
 * request in `published`.
 */
import { create } from '@bufbuild/protobuf';
import { Code, ConnectError } from '@connectrpc/connect';
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { ClubClub } from '@/api/client/club';
import { Club } from '@/api/schema/gen/club/v1/club_pb';
import { Post, PostVideoSchema, type PublishPostReq } from '@/api/schema/gen/feed/v1/feed_pb';
import { Oss, Sts } from '@/api/schema/gen/third/v1/third_pb';
import { User, UserBanType } from '@/api/schema/gen/user/v1/user_pb';
import { navigator } from '@/app/navigation/Navigator';
import { submissionsOf } from '@/app/sync/Submissions';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { LocationPickerController, type PickedLocation } from '@/map/places/LocationPickerController';
import { nextUpload, stubUploads, uploads } from '@/media/upload/fakeUploads';
import { startTestApp } from '@/start/startTestApp';
import { overlay } from '@/ui_kit/feedback/overlay';
import { postDraftsOf } from './PostDrafts';
import { postSubmission } from './PostPublisher';
import { type LeaveChoice, PublishController } from './PublishController';
import { publishProgress } from './publishProgress';

// Images are processed in web workers, which Node doesn't have.
vi.mock('@/device/pictures/pictures', () => ({
  // Returns the file itself, so a photo is never made smaller here and compression can't fail
  // because of its content.
  compressImageToSize: async (file: Blob) => file,
  // Gives every photo the same size, which the first test expects to find again in the published
  // images.
  inspectImage: async (file: Blob) => ({ width: 3000, height: 4000, thumbnail: file }),
}));

vi.mock('@/device/pictures/inspectVideo', () => ({
  inspectVideo: async (file: Blob) => ({ width: 720, height: 1280, duration: 8, thumbnail: file }),
}));

/** Starts the app with a fake server. Every call of `open` opens a new publish page. */
async function startPhone({ bans = [] as object[] } = {}) {
  const published: PublishPostReq[] = [];
  let refusal: ConnectError | undefined;
  /** The user's posts on the server. */
  const ownPosts: object[] = [];
  // The stored position dates from the moment the app starts. Tests in which the phone is located
  // overwrite `location_time` with an earlier moment and set `permission_location`.
  const app = await startTestApp({
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
    preferences: {
      token: crypto.randomUUID(),
      location_latitude: 31.2,
      location_longtitude: 121.4,
      location_time: Math.floor(Date.now() / 1000),
    },
    backEnd: (router) => {
      router.service(User, { getBanInfoList: () => ({ list: bans }) });
      router.service(Oss, {});
      router.service(Club, { getClubDetail: ({ clubId }) => ({ clubId, name: '月下酒窖' }) });
      router.service(Sts, {
        // The expiry is far in the future, so the credentials stay valid even in tests that move
        // the clock.
        getAliCredential: () => ({
          accessKeyId: 'id',
          accessKeySecret: 'secret',
          securityToken: 'token',
          expiration: '2999-01-01T00:00:00Z',
        }),
      });
      router.service(Post, {
        publish: (request) => {
          // Throws before the request is recorded, so `published` holds only accepted posts and an
          // empty list proves that nothing was published.
          if (refusal) throw refusal;
          published.push(request);
          return { postId: 99 };
        },
        getListBySelf: () => ({ list: ownPosts }),
        // Echoes the latest accepted request, so the details agree with the post that was just
        // published. Before the first one, the content is undefined.
        getDetail: () => ({ sourceId: 99, content: published.at(-1)?.content }),
      });
    },
  });
  const { services } = app;
  const photo = (name: string) => services.device.gallery.add(new Blob([name], { type: 'image/jpeg' }));
  const open = async (choice?: LeaveChoice, clubId?: number) => {
    // The callback uses `page`, which is declared further down. This works as long as the
    // constructor of `PublishController` doesn't call `close`, because `page` can't be read until
    // the constructor has returned.
    const close = vi.fn(() => page.close());
    const { signal } = new AbortController();
    const page = new PublishController(services, signal, clubId, { close, askToSave: async () => choice });
    const disposers = page.ready();
    // Opening a page takes 20 ms on the timer. A test that has faked `setTimeout` must advance the
    // clock by that much before it can await the page.
    await new Promise((resolve) => setTimeout(resolve, 20));
    const leave = async () => {
      await page.leave();
      // The disposers run even if the page stays open, as in the test that submits a post after a
      // `leave` that could not save it.
      for (const dispose of disposers) dispose();
    };
    return { page, draft: page.draft, close, leave };
  };
  // The code decides which failure is simulated. With `InvalidArgument` the server has judged the
  // post, and the toast contains its message. With `Unavailable` there is no verdict, and the
  // toast only says that the post was saved as a draft.
  const refuse = (isRefused: boolean, code = Code.InvalidArgument) => {
    refusal = isRefused ? new ConnectError('内容违规', code) : undefined;
  };
  return { services, published, ownPosts, photo, open, refuse };
}

/** A worker whose script fails to load. */
class FailingWorker {
  onerror = (_: Partial<ErrorEvent>) => {};
  /**
   * Reports the error in a microtask, after the caller of `postMessage` has continued. `onerror`
   * is looked up only then, so a handler that is assigned right after posting still receives it.
   */
  postMessage = () => queueMicrotask(() => this.onerror({}));
  terminate() {}
}

/**
 * Waits until no post is being published. It passes at once if publishing hasn't started, so call
 * it only after `submit`.
 */
const idle = () => vi.waitFor(() => expect(publishProgress.isActive).toBe(false));

beforeEach(() => {
  stubUploads();
  // Puts one page at the bottom of the stack. Tests that count layers rely on it: one layer means
  // that no dialog is open, two mean that one is.
  void navigator.openLayer({ kind: 'page', view: () => null });
});
afterEach(() => {
  for (const layer of navigator.openLayers) navigator.close(layer);
  // Restores globals such as `Worker`. If the failing worker stayed, videos in later tests could
  // not be compressed either.
  vi.unstubAllGlobals();
});

it('saves a post as a draft when an upload fails, and uploads only the missing files on retry', async () => {
  const { services, published, photo, open } = await startPhone();
  const first = await open();
  first.draft.input.reset('银河 ');
  first.draft.setMedia([await photo('a'), await photo('b')]);
  await first.page.submit();
  expect(first.close).toHaveBeenCalled();
  (await nextUpload()).respond(200);
  (await nextUpload()).respond(503);
  // One 503 doesn't end the post, because the failed file gets a second attempt. Only the next 503
  // makes the post fail.
  expect(publishProgress.isActive).toBe(true);
  (await nextUpload()).respond(503);
  await idle();
  expect(overlay.toast?.text).toContain('草稿');

  const again = await open();
  expect([again.draft.input.text, again.draft.media.length]).toEqual(['银河 ', 2]);
  await again.page.submit();
  // One answer is enough for two photos, because the draft remembers that the first has arrived.
  // The check for empty `uploads` at the end confirms that no other upload was started.
  (await nextUpload()).respond(200);
  await vi.waitFor(() => expect(published).toHaveLength(1));
  const { content, images, lat, freeDownload } = published[0]!;
  // The text was entered with a trailing space. The reopened draft still has it, but the server
  // gets the text without it.
  expect([content, lat, freeDownload]).toEqual(['银河', 31.2, true]);
  expect(images).toMatchObject([
    { url: expect.stringMatching(/^quon-audit-test\/pi\//), width: 3000, height: 4000 },
    { url: expect.stringMatching(/^quon-audit-test\/pi\//) },
  ]);
  expect(images[0]!.url).not.toBe(images[1]!.url);
  await vi.waitFor(() => expect(postStoreOf(services).published[0]).toEqual({ postId: 99, placeId: 0 }));
  expect((await open()).draft.isEmpty).toBe(true);
  expect(uploads).toEqual([]);
});

it('publishes a failed post at the position of the retry unless the user has chosen or hidden its place', async () => {
  const { services, published, open, refuse } = await startPhone();
  const post = async (place?: PickedLocation) => {
    refuse(true);
    const { page, draft } = await open();
    draft.input.reset('hello');
    draft.setPlace(place);
    await page.submit();
    await idle();
    refuse(false);
    // In the first call, this moves the phone from latitude 31.2 to 39.9 between the two attempts.
    // In the later calls the latitude is 39.9 from the start, but those expect 22.3 and 0, so a
    // post that wrongly took the phone's position would still be noticed.
    await services.store.setDouble('location_latitude', 39.9);
    // The new page loads the draft that the refused attempt has left, including what it knows
    // about the place.
    await (await open()).page.submit();
    await idle();
    return published.at(-1)!.lat;
  };
  expect(await post()).toBe(39.9);
  expect(await post({ address: 'Pier', latitude: 22.3, longitude: 114.2 })).toBe(22.3);
  // With a position, others could see how far away the user is.
  const hidden = await new Promise<PickedLocation | undefined>((resolve) => {
    new LocationPickerController(services, new AbortController().signal, resolve).hideLocation();
  });
  expect(await post(hidden)).toBe(0);
});

it('publishes a post at the current position when the user has moved since the app started', async () => {
  const { services, published, open } = await startPhone();
  const here = { latitude: 39.9, longitude: 116.4 };
  Object.assign(services.device.positioning, { isAllowed: async () => true, locate: async () => here });
  await services.store.setBool('permission_location', true);
  // The last known position is only a minute old, but the post must still get the new latitude
  // 39.9 and not the stored 31.2.
  await services.store.setInt('location_time', Math.floor(Date.now() / 1000) - 60);
  const { page, draft } = await open();
  draft.input.reset('到了');
  await page.submit();
  await vi.waitFor(() => expect(published).toMatchObject([{ lat: 39.9, lng: 116.4 }]));
});

it.each([
  ['at the current position if the phone finds it in time', 1000, 39.9],
  ['without a position if the phone does not find it in time', 60_000, 0],
])('publishes a post %s when the last known position is old', async (_, locatingMs, lat) => {
  const { services, published, open } = await startPhone();
  const here = { latitude: 39.9, longitude: 116.4 };
  const locate = () => new Promise((resolve) => setTimeout(() => resolve(here), locatingMs));
  Object.assign(services.device.positioning, { isAllowed: async () => true, locate });
  await services.store.setBool('permission_location', true);
  await services.store.setInt('location_time', Math.floor(Date.now() / 1000) - 3600);
  // Only the timers are faked, so `Date` keeps running and the position stays an hour old. They
  // are faked after `startPhone`, so the app itself starts in real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  // Not awaited yet, because `open` sleeps on the faked clock. Awaiting it before the clock is
  // advanced would never finish.
  const opening = open();
  await vi.advanceTimersByTimeAsync(20);
  const { page, draft } = await opening;
  draft.input.reset('到了');
  // The user taps twice.
  const submitting = Promise.all([page.submit(), page.submit()]);
  // After these two seconds, a phone that needs 1000 ms has answered, which gives 39.9. One that
  // needs 60,000 ms hasn't, so the post goes out with latitude 0.
  await vi.advanceTimersByTimeAsync(2000);
  await submitting;
  await vi.advanceTimersByTimeAsync(1000);
  // Two taps must lead to one post, so the expected array has a single element.
  expect(published).toMatchObject([{ lat }]);
});

it('does not claim that a failed post was saved as a draft when the storage is full', async () => {
  const { services, photo, open, refuse } = await startPhone();
  const { page, draft } = await open();
  draft.setMedia([await photo('a')]);
  // From here on, storing a string reports a failure. The page is already open, so only the saving
  // of the post is affected.
  vi.spyOn(services.store, 'setString').mockResolvedValue(false);
  await page.submit();
  // The photo is tried twice before the post fails, so both attempts need an answer.
  for (let attempt = 0; attempt < 2; attempt++) (await nextUpload()).respond(503);
  await idle();
  expect(overlay.toast?.text).toBe('发布失败：手机存储空间不足，请清理后重试');
  // The same when the server doesn't answer.
  refuse(true, Code.Unavailable);
  const words = await open();
  words.draft.input.reset('hello');
  // Without this, the toast of the failed upload would still be there and would satisfy the wait
  // below at once.
  overlay.closeToast();
  await words.page.submit();
  // The toast appears only when the app gives up on the server. This runs in real time, so the
  // wait may take ten seconds instead of the default of one.
  await vi.waitFor(() => expect(overlay.toast).toBeDefined(), 10_000);
  expect(overlay.toast!.text).toBe('手机存储空间不足，请清理后重试');
});

it('retries an interrupted upload only after a delay, when the phone has switched networks', async () => {
  const { published, photo, open } = await startPhone();
  const { page, draft } = await open();
  draft.setMedia([await photo('a')]);
  await page.submit();
  const upload = await nextUpload();
  // The timers are faked before the connection fails, so that the delay before the second attempt
  // runs on the fake clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  upload.failConnection();
  await vi.advanceTimersByTimeAsync(1000);
  // Also fails any upload that was started within the first second. An app that retried without a
  // delay would lose its second attempt here, and the post would never be published.
  for (const early of uploads.splice(0)) early.failConnection();
  // The clock is now at 2500 ms, so the second attempt must start between 1000 and 2500 ms after
  // the failure.
  await vi.advanceTimersByTimeAsync(1500);
  vi.useRealTimers();
  (await nextUpload()).respond(200);
  await vi.waitFor(() => expect(published).toHaveLength(1));
  await idle();
});

it('keeps a post that the server has rejected as a draft, with its photos in the same order', async () => {
  const { published, photo, open, refuse } = await startPhone();
  const { page, draft } = await open();
  const photos = [await photo('a'), await photo('b'), await photo('c')];
  draft.setMedia(photos);
  // Moves the last photo to the front, so a, b, c becomes c, a, b. This is the order 2, 0, 1 that
  // the reopened draft must have.
  draft.movePhoto(2, 0);
  refuse(true);
  await page.submit();
  for (const _ of photos) (await nextUpload()).respond(200);
  await idle();
  expect(overlay.toast?.text).toContain('内容违规');
  refuse(false);
  const again = await open();
  expect(again.draft.media.map(({ path }) => path)).toEqual([2, 0, 1].map((index) => photos[index]!.path));
  // No upload is answered this time. The three files have already arrived, so the post is sent
  // with their existing paths.
  await again.page.submit();
  await vi.waitFor(() => expect(published[0]?.images).toHaveLength(3));
  await idle();
});

it('tells the user that a post was saved as a draft when the server is unreachable', async () => {
  const { open, refuse } = await startPhone();
  const { page, draft } = await open();
  draft.input.reset('hello');
  refuse(true, Code.Unavailable);
  await page.submit();
  await vi.waitFor(() => expect(overlay.toast?.text).toBe('内容已存为草稿'), 10_000);
  expect((await open()).draft.input.text).toBe('hello');
});

it('publishes a photo that was still loading when the user submitted the post', async () => {
  const { services, published, photo, open } = await startPhone();
  const { page, draft } = await open();
  const chosen = await photo('a');
  draft.input.reset('hello');
  // Gets its real body when the promise below is created. Until it is called, the gallery is still
  // looking for the photo.
  let read = () => {};
  vi.spyOn(services.device.gallery, 'find').mockReturnValueOnce(
    new Promise((resolve) => (read = () => resolve(chosen))),
  );
  void page.media.toggleAlbumAsset(chosen);
  const submitted = page.submit();
  // Gives `submit` time to make the mistake that this test looks for. If it didn't wait for the
  // photo, it would send the text alone.
  await new Promise((resolve) => setTimeout(resolve, 50));
  read();
  await submitted;
  (await nextUpload()).respond(200);
  await vi.waitFor(() => expect(published[0]?.images).toHaveLength(1));
  await idle();
});

it('does not publish an open draft again when its unanswered first attempt has succeeded', async () => {
  const { services, published, ownPosts, open, refuse } = await startPhone();
  const first = await open();
  first.draft.input.reset('hello');
  overlay.closeToast();
  refuse(true, Code.Unavailable);
  await first.page.submit();
  await vi.waitFor(() => expect(overlay.toast?.text).toBe('内容已存为草稿'), 10_000);
  refuse(false);
  const again = await open();
  expect(again.draft.input.text).toBe('hello');
  // Makes it look as if the first attempt had reached the server although its answer was lost. The
  // id 98 differs from the 99 that `publish` returns.
  ownPosts.push({ postId: 98, content: 'hello', releaseTime: '刚刚', freeDownload: true });
  // Settles the earlier submission while the second page is still open with its copy of the draft.
  await submissionsOf(services).resume([postSubmission]);
  await again.page.submit();
  await idle();
  // The server has accepted no new request, but the page has closed as it does after a normal
  // submission.
  expect([published, again.close.mock.calls.length]).toEqual([[], 1]);
});

it('blocks the publish page until a cropped photo has replaced the original', async () => {
  const { services, photo, open } = await startPhone();
  const { page, draft } = await open();
  const [whole, part] = [await photo('whole'), await photo('part')];
  draft.setMedia([whole]);
  let arrive = (_: typeof part) => {};
  const adding = vi.spyOn(services.device.gallery, 'add');
  // Holds back the storing of the cropped photo, which creates a moment in which the blocked page
  // can be observed.
  adding.mockReturnValueOnce(new Promise((resolve) => (arrive = resolve)));
  const cropping = page.media.crop(whole);
  // Closes the top page with a file as its result, as if the user had finished cropping.
  navigator.close(navigator.top, await services.device.files.add(part.file));
  await vi.waitFor(() => expect(adding).toHaveBeenCalled());
  expect(overlay.isBlocking).toBe(true);
  arrive(part);
  await cropping;
  expect(draft.media).toEqual([part]);
});

it('saves or discards an unsent post, as the user chooses on leaving the page', async () => {
  const { photo, open } = await startPhone();
  const first = await open();
  first.draft.input.reset('和 @南风 一起', { 南风: 3 });
  first.draft.setMedia([await photo('a')]);
  first.draft.changeSettings({ hiddenInMap: true, freeDownload: false });
  // `askToSave` resolves to undefined here, which means that the user has made no choice, so the
  // page must stay open.
  await first.leave();
  expect(first.close).not.toHaveBeenCalled();

  const second = await open('save');
  second.draft.input.reset('和 @南风 一起', { 南风: 3 });
  second.draft.changeSettings({ hiddenInMap: true, freeDownload: false });
  await second.leave();
  const third = await open('discard');
  expect(third.draft.snapshot).toMatchObject({
    text: '和 @南风 一起',
    mentions: { 南风: 3 },
    hiddenInMap: true,
    freeDownload: false,
  });
  // Clearing the text doesn't discard the draft.
  third.draft.input.reset();
  await third.leave();
  const fourth = await open('discard');
  // The third page was empty when the user left it, so its "discard" had no effect on the saved
  // draft. The fourth page still shows the text, so there the same choice removes the draft.
  expect(fourth.draft.input.text).toBe('和 @南风 一起');
  await fourth.leave();
  expect((await open()).draft.isEmpty).toBe(true);
});

it('restores a saved draft completely after its video and text were removed on the page', async () => {
  const { services, open } = await startPhone();
  const { files, gallery } = services.device;
  const add = async (name: string) => (await files.add(new Blob([name]))).path;
  const edited = { videoUrl: await add('clip'), coverUrl: await add('cover') };
  const first = await open('save', 201);
  first.draft.input.reset('到了');
  const video = await gallery.add(new Blob(['video'], { type: 'video/mp4' }));
  first.draft.setVideo(video, create(PostVideoSchema, edited));
  await first.leave();

  const second = await open();
  second.page.media.remove(second.draft.media[0]!);
  // Saves the draft without its video while the page still has the text. The third page must get
  // the video back, so the trimmed clip and its cover must not be deleted at this point.
  await postDraftsOf(services).save(second.draft.snapshot);
  second.draft.input.reset();
  await second.leave();
  const third = await open('discard');
  expect(third.draft).toMatchObject({ isVideo: true, video: edited, checkInPlaceId: undefined });
  await third.leave();
  const left = () => Promise.all([edited.videoUrl, edited.coverUrl].map((path) => files.find(path)));
  // Discarding the draft must also delete the two files that belong to it. The check is repeated,
  // because the files may disappear only after `leave` has resolved.
  await vi.waitFor(async () => expect(await left()).toEqual([undefined, undefined]));
});

it('keeps the video of a draft when the session expires and the user logs in again', async () => {
  const { services, open } = await startPhone();
  const { device, currentUser } = services;
  const add = async (name: string) => (await device.files.add(new Blob([name]))).path;
  const edited = { videoUrl: await add('clip'), coverUrl: await add('cover') };
  const { page, draft } = await open();
  draft.setVideo(
    await device.gallery.add(new Blob(['video'], { type: 'video/mp4' })),
    create(PostVideoSchema, edited),
  );
  await postDraftsOf(services).save(draft.snapshot);
  // Fake timers keep the login page from opening, which takes two seconds.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  await currentUser.logout({ message: '登录已过期' });
  vi.useRealTimers();
  // The login page would close the publish page.
  page.close();
  // The token is new but the user id is 7 again, so the draft belongs to the user who is now
  // logged in.
  await currentUser.setToken(crypto.randomUUID());
  await currentUser.setUserId(7);
  expect((await open()).draft).toMatchObject({ isVideo: true, video: edited });
});

it('reports a network error instead of an unreadable file when the video compressor fails to load', async () => {
  vi.stubGlobal('Worker', FailingWorker);
  const { services, published, open } = await startPhone();
  const { files, gallery } = services.device;
  const add = async (name: string) => (await files.add(new Blob([name]))).path;
  const { page, draft } = await open();
  const video = await gallery.add(new Blob(['video'], { type: 'video/mp4' }));
  draft.setVideo(
    video,
    create(PostVideoSchema, { videoUrl: await add('clip'), coverUrl: await add('cover') }),
  );
  await page.submit();
  await vi.waitFor(() => expect(overlay.toast?.text).toContain('请检查网络'));
  await idle();
  const drafts = postDraftsOf(services);
  expect(drafts.latest?.media).toEqual([video.path]);

  // A video that is already uploaded doesn't need the compressor.
  const { videoUrl, coverUrl } = draft.video!;
  // `arrived` maps the path of a file on the phone to its path on the server. The published
  // request contains the mapped path `pv/1.mp4`, although the worker still fails.
  await drafts.save({ ...drafts.latest!, arrived: { [videoUrl]: 'pv/1.mp4', [coverUrl]: 'pi/1.jpg' } });
  await (await open()).page.submit();
  await vi.waitFor(() => expect(published).toMatchObject([{ video: { videoUrl: 'pv/1.mp4' } }]));
  await idle();
});

it('does not retry a failed photo compression on every keystroke', async () => {
  const { services, photo, open } = await startPhone();
  const { draft } = await open();
  const chosen = await photo('a');
  // The missing file makes the compression fail. The spy also counts the attempts: three
  // keystrokes must lead to a single lookup.
  const find = vi.spyOn(services.device.files, 'find').mockResolvedValue(undefined);
  draft.setMedia([chosen]);
  for (const text of ['h', 'he', 'hey']) {
    draft.input.reset(text);
    // Lets everything that reacts to this text run before the next one, so that the three changes
    // aren't handled as one.
    await new Promise((resolve) => setTimeout(resolve));
  }
  expect(find).toHaveBeenCalledOnce();
});

it('moves the check-in to another place when the open publish page is reopened from there', async () => {
  const { published, open } = await startPhone();
  const { page, draft } = await open();
  // Fills the cache, as the place's page does.
  await ClubClub.getClubDetail(201);
  page.onReopen({ clubId: 201 });
  await vi.waitFor(() => expect(page.checkInPlace?.name).toBe('月下酒窖'));
  draft.input.reset('到了');
  await page.submit();
  await vi.waitFor(() => expect(published).toMatchObject([{ content: '到了', clubId: 201 }]));
  await idle();
});

it('publishes a post although the storage is too full to save its draft', async () => {
  const { services, published, photo, open } = await startPhone();
  const { page, draft, close, leave } = await open('save');
  draft.input.reset('没地方了');
  draft.setMedia([await photo('a')]);
  vi.spyOn(services.store, 'setString').mockResolvedValue(false);
  await leave();
  // The user asked to save, but nothing could be stored. Closing the page now would lose the post.
  expect(close).not.toHaveBeenCalled();
  expect(overlay.toast?.text).toContain('空间不足');
  await page.submit();
  (await nextUpload()).respond(200);
  await vi.waitFor(() => expect(published).toHaveLength(1));
  await idle();
});

it('stops a pending post silently on logout and resumes it at the next login', async () => {
  const { services, published, photo, open } = await startPhone();
  const { page, draft } = await open();
  draft.input.reset('晚安');
  draft.setMedia([await photo('a')]);
  await page.submit();
  const upload = await nextUpload();
  overlay.closeToast();
  await services.currentUser.session.end(services.reportError);
  expect(publishProgress.isActive).toBe(false);
  // Answers an upload of the session that has ended. The pause that follows gives an unwanted
  // toast or request time to appear.
  upload.respond(503);
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect([uploads, overlay.toast, published]).toEqual([[], undefined, []]);

  await services.currentUser.setToken('next');
  void submissionsOf(services).resume([postSubmission]);
  (await nextUpload()).respond(200);
  await vi.waitFor(() => expect(published).toMatchObject([{ content: '晚安' }]));
  await idle();
});

it('publishes a post that mentions a user whose nickname contains a blocked word', async () => {
  const { published, open } = await startPhone();
  const { page, draft } = await open();
  draft.input.addMention({ nickname: 'Subway12', userId: 8 });
  await page.submit();
  await vi.waitFor(() => expect(published).toMatchObject([{ mentions: { Subway12: 8 } }]));
});

it('does not publish an empty post or a blocked word, and closes the page for a banned user', async () => {
  const { open } = await startPhone();
  const { page, draft, close } = await open();
  draft.input.reset('   ');
  await page.submit();
  draft.input.reset('加我微信');
  // Not awaited, because the blocked word opens a dialog, and `submit` may not resolve until it is
  // closed.
  void page.submit();
  await vi.waitFor(() => expect(navigator.openLayers).toHaveLength(2));
  expect(close).not.toHaveBeenCalled();
  navigator.close(navigator.top!);

  const banned = await startPhone({ bans: [{ banType: UserBanType.BAN_POST, isBan: true, reason: '广告' }] });
  const closing = new AbortController();
  const left = new PublishController(banned.services, closing.signal, undefined, {
    close() {},
    askToSave: async () => undefined,
  });
  left.ready();
  // The page is gone before the ban is known, so the news must not open a dialog over whatever the
  // user sees next. One layer means that there is none.
  closing.abort();
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(navigator.openLayers).toHaveLength(1);
  const visit = await banned.open();
  await vi.waitFor(() => expect(navigator.openLayers).toHaveLength(2));
  navigator.close(navigator.top!);
  // On a page that is still open, the ban is shown first, and the page closes once the user has
  // closed the dialog.
  await vi.waitFor(() => expect(visit.close).toHaveBeenCalled());
});
