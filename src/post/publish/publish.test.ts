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
import { startTestApp } from '@/start/testApp';
import { overlay } from '@/ui_kit/feedback/overlay';
import { postDraftsOf } from './PostDrafts';
import { postSubmission } from './PostPublisher';
import { type LeaveChoice, PublishController } from './PublishController';
import { publishProgress } from './publishProgress';

// Pictures are drawn in workers, which only browsers have.
vi.mock('@/device/pictures/pictures', () => ({
  compressImageToSize: async (file: Blob) => file,
  inspectImage: async (file: Blob) => ({ width: 3000, height: 4000, thumbnail: file }),
}));

vi.mock('@/device/pictures/inspectVideo', () => ({
  inspectVideo: async (file: Blob) => ({ width: 720, height: 1280, duration: 8, thumbnail: file }),
}));

/** A phone on which posts are written; each `open` is another visit to the page. */
async function startPhone({ bans = [] as object[] } = {}) {
  const published: PublishPostReq[] = [];
  let refusal: ConnectError | undefined;
  /** As the server lists the user's posts. */
  const listed: object[] = [];
  const app = await startTestApp({
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
    preferences: { token: crypto.randomUUID(), location_latitude: 31.2, location_longtitude: 121.4 },
    backEnd: (router) => {
      router.service(User, { getBanInfoList: () => ({ list: bans }) });
      router.service(Oss, {});
      router.service(Club, { getClubDetail: ({ clubId }) => ({ clubId, name: '月下酒窖' }) });
      router.service(Sts, {
        getAliCredential: () => ({
          accessKeyId: 'id',
          accessKeySecret: 'secret',
          securityToken: 'token',
          expiration: '2999-01-01T00:00:00Z',
        }),
      });
      router.service(Post, {
        publish: (request) => {
          if (refusal) throw refusal;
          published.push(request);
          return { postId: 99 };
        },
        getListBySelf: () => ({ list: listed }),
        getDetail: () => ({ sourceId: 99, content: published.at(-1)?.content }),
      });
    },
  });
  const { services } = app;
  const photo = (name: string) => services.device.gallery.add(new Blob([name], { type: 'image/jpeg' }));
  const open = async (choice?: LeaveChoice, clubId?: number) => {
    const close = vi.fn(() => page.close());
    const { signal } = new AbortController();
    const page = new PublishController(services, signal, clubId, { close, askToKeep: async () => choice });
    const disposers = page.ready();
    await new Promise((resolve) => setTimeout(resolve, 20));
    const leave = async () => {
      await page.leave();
      for (const dispose of disposers) dispose();
    };
    return { page, draft: page.draft, close, leave };
  };
  const refuse = (does: boolean, code = Code.InvalidArgument) => {
    refusal = does ? new ConnectError('内容违规', code) : undefined;
  };
  return { services, published, listed, photo, open, refuse };
}

/** Its code can't be had. */
class LostWorker {
  onerror = (_: Partial<ErrorEvent>) => {};
  postMessage = () => queueMicrotask(() => this.onerror({}));
  terminate() {}
}

const idle = () => vi.waitFor(() => expect(publishProgress.uploading).toBe(false));

beforeEach(() => {
  stubUploads();
  void navigator.openLayer({ kind: 'page', view: () => null });
});
afterEach(() => {
  for (const layer of navigator.open) navigator.close(layer);
  vi.unstubAllGlobals();
});

it('a post whose upload was cut off is a draft again, and sends only what is missing', async () => {
  const { services, published, photo, open } = await startPhone();
  const first = await open();
  first.draft.input.reset('银河 ');
  first.draft.setMedia([await photo('a'), await photo('b')]);
  await first.page.submit();
  expect(first.close).toHaveBeenCalled();
  (await nextUpload()).answer(200);
  (await nextUpload()).answer(503);
  expect(publishProgress.uploading).toBe(true);
  (await nextUpload()).answer(503);
  await idle();
  expect(overlay.toast?.text).toContain('草稿');

  const again = await open();
  expect([again.draft.input.text, again.draft.media.length]).toEqual(['银河 ', 2]);
  await again.page.submit();
  (await nextUpload()).answer(200);
  await vi.waitFor(() => expect(published).toHaveLength(1));
  const { content, images, lat, freeDownload } = published[0]!;
  expect([content, lat, freeDownload]).toEqual(['银河', 31.2, true]);
  expect(images).toMatchObject([
    { url: expect.stringMatching(/^quon-audit-test\/pi\//), width: 3000, height: 4000 },
    { url: expect.stringMatching(/^quon-audit-test\/pi\//) },
  ]);
  expect(images[0]!.url).not.toBe(images[1]!.url);
  await vi.waitFor(() => expect(postStoreOf(services).published[0]).toEqual({ postId: 99, clubId: 0 }));
  expect((await open()).draft.isEmpty).toBe(true);
  expect(uploads).toEqual([]);
});

it('a post that failed on a journey is published where its author sends it at last, unless he chose a place or hid his', async () => {
  const { services, published, open, refuse } = await startPhone();
  const post = async (place?: PickedLocation) => {
    refuse(true);
    const { page, draft } = await open();
    draft.input.reset('hello');
    draft.setPlace(place);
    await page.submit();
    await idle();
    refuse(false);
    await services.store.setDouble('location_latitude', 39.9);
    await (await open()).page.submit();
    await idle();
    return published.at(-1)!.lat;
  };
  expect(await post()).toBe(39.9);
  expect(await post({ address: 'Pier', latitude: 22.3, longitude: 114.2 })).toBe(22.3);
  // Others would read how far away he is.
  const hidden = await new Promise<PickedLocation | undefined>((resolve) => {
    new LocationPickerController(services, new AbortController().signal, resolve).hide();
  });
  expect(await post(hidden)).toBe(0);
});

it('a post stands where its author has gone with the app open', async () => {
  const { services, published, open } = await startPhone();
  const here = { latitude: 39.9, longitude: 116.4 };
  Object.assign(services.device.positioning, { isAllowed: async () => true, locate: async () => here });
  await services.store.setBool('permission_location', true);
  const { page, draft } = await open();
  draft.input.reset('到了');
  await page.submit();
  await vi.waitFor(() => expect(published).toMatchObject([{ lat: 39.9, lng: 116.4 }]));
});

it('on a full phone nobody reads that his post was saved', async () => {
  const { services, photo, open, refuse } = await startPhone();
  const { page, draft } = await open();
  draft.setMedia([await photo('a')]);
  vi.spyOn(services.store, 'setString').mockResolvedValue(false);
  await page.submit();
  for (let attempt = 0; attempt < 2; attempt++) (await nextUpload()).answer(503);
  await idle();
  expect(overlay.toast?.text).toBe('发布失败：手机存储空间不足，请清理后重试');
  // Nor where no answer came.
  refuse(true, Code.Unavailable);
  const words = await open();
  words.draft.input.reset('hello');
  overlay.closeToast();
  await words.page.submit();
  await vi.waitFor(() => expect(overlay.toast).toBeDefined(), 10_000);
  expect(overlay.toast!.text).toBe('手机存储空间不足，请清理后重试');
});

it('a post goes on its way when the phone has changed from one network to another', async () => {
  const { published, photo, open } = await startPhone();
  const { page, draft } = await open();
  draft.setMedia([await photo('a')]);
  await page.submit();
  const upload = await nextUpload();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  upload.breakOff();
  await vi.advanceTimersByTimeAsync(1000);
  for (const early of uploads.splice(0)) early.breakOff();
  await vi.advanceTimersByTimeAsync(1500);
  vi.useRealTimers();
  (await nextUpload()).answer(200);
  await vi.waitFor(() => expect(published).toHaveLength(1));
  await idle();
});

it('what the server refuses stays, too, and photos keep the order into which they were moved', async () => {
  const { published, photo, open, refuse } = await startPhone();
  const { page, draft } = await open();
  const photos = [await photo('a'), await photo('b'), await photo('c')];
  draft.setMedia(photos);
  draft.movePhoto(2, 0);
  refuse(true);
  await page.submit();
  for (const _ of photos) (await nextUpload()).answer(200);
  await idle();
  expect(overlay.toast?.text).toContain('内容违规');
  refuse(false);
  const again = await open();
  expect(again.draft.media.map(({ path }) => path)).toEqual([2, 0, 1].map((index) => photos[index]!.path));
  await again.page.submit();
  await vi.waitFor(() => expect(published[0]?.images).toHaveLength(3));
  await idle();
});

it('whoever has gone on reads that his words are a draft, not only that the server can’t be reached', async () => {
  const { open, refuse } = await startPhone();
  const { page, draft } = await open();
  draft.input.reset('hello');
  refuse(true, Code.Unavailable);
  await page.submit();
  await vi.waitFor(() => expect(overlay.toast?.text).toBe('内容已存为草稿'), 10_000);
  expect((await open()).draft.input.text).toBe('hello');
});

it('whoever taps a photo and publishes at once sends it, however slow his phone is', async () => {
  const { services, published, photo, open } = await startPhone();
  const { page, draft } = await open();
  const chosen = await photo('a');
  draft.input.reset('hello');
  let read = () => {};
  vi.spyOn(services.device.gallery, 'find').mockReturnValueOnce(
    new Promise((resolve) => (read = () => resolve(chosen))),
  );
  void page.media.toggleAlbumAsset(chosen);
  const submitted = page.submit();
  await new Promise((resolve) => setTimeout(resolve, 50));
  read();
  await submitted;
  (await nextUpload()).answer(200);
  await vi.waitFor(() => expect(published[0]?.images).toHaveLength(1));
  await idle();
});

it('nobody publishes twice what turns out to be there while he looks at its draft', async () => {
  const { services, published, listed, open, refuse } = await startPhone();
  const first = await open();
  first.draft.input.reset('hello');
  overlay.closeToast();
  refuse(true, Code.Unavailable);
  await first.page.submit();
  await vi.waitFor(() => expect(overlay.toast?.text).toBe('内容已存为草稿'), 10_000);
  refuse(false);
  const again = await open();
  expect(again.draft.input.text).toBe('hello');
  listed.push({ postId: 98, content: 'hello', releaseTime: '刚刚', freeDownload: true });
  await submissionsOf(services).resume([postSubmission]);
  await again.page.submit();
  await idle();
  expect([published, again.close.mock.calls.length]).toEqual([[], 1]);
});

it('nothing can be sent between the cropping of a photo and its place in the post', async () => {
  const { services, photo, open } = await startPhone();
  const { page, draft } = await open();
  const [whole, part] = [await photo('whole'), await photo('part')];
  draft.setMedia([whole]);
  let arrive = (_: typeof part) => {};
  const adding = vi.spyOn(services.device.gallery, 'add');
  adding.mockReturnValueOnce(new Promise((resolve) => (arrive = resolve)));
  const cropping = page.media.crop(whole);
  navigator.close(navigator.top, await services.device.files.add(part.file));
  await vi.waitFor(() => expect(adding).toHaveBeenCalled());
  expect(overlay.isBlocking).toBe(true);
  arrive(part);
  await cropping;
  expect(draft.media).toEqual([part]);
});

it('a post that is left unsent is kept or thrown away as the user says', async () => {
  const { photo, open } = await startPhone();
  const first = await open();
  first.draft.input.reset('和 @南风 一起', { 南风: 3 });
  first.draft.setMedia([await photo('a')]);
  first.draft.change({ hiddenInMap: true, freeDownload: false });
  await first.leave();
  expect(first.close).not.toHaveBeenCalled();

  const second = await open('save');
  second.draft.input.reset('和 @南风 一起', { 南风: 3 });
  second.draft.change({ hiddenInMap: true, freeDownload: false });
  await second.leave();
  const third = await open('discard');
  expect(third.draft.snapshot).toMatchObject({
    text: '和 @南风 一起',
    mentions: { 南风: 3 },
    hiddenInMap: true,
    freeDownload: false,
  });
  // Emptied by mistake, it comes back.
  third.draft.input.reset();
  await third.leave();
  const fourth = await open('discard');
  expect(fourth.draft.input.text).toBe('和 @南风 一起');
  await fourth.leave();
  expect((await open()).draft.isEmpty).toBe(true);
});

it('a draft whose video was taken out and whose text was cleared comes back whole, wherever it is finished', async () => {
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
  await postDraftsOf(services).save(second.draft.snapshot);
  second.draft.input.reset();
  await second.leave();
  const third = await open('discard');
  expect(third.draft).toMatchObject({ isVideo: true, video: edited, clubId: undefined });
  await third.leave();
  const left = () => Promise.all([edited.videoUrl, edited.coverUrl].map((path) => files.find(path)));
  await vi.waitFor(async () => expect(await left()).toEqual([undefined, undefined]));
});

it('a video that was chosen when the login expired is still there once its user is back', async () => {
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
  // Nobody waits here for the login page, which comes two seconds later.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  await currentUser.logout({ message: '登录已过期' });
  vi.useRealTimers();
  // Its page goes with the others as the login page comes.
  page.close();
  await currentUser.setToken(crypto.randomUUID());
  await currentUser.setUserId(7);
  expect((await open()).draft).toMatchObject({ isVideo: true, video: edited });
});

it('a video that can’t be made smaller because the line lost the code for that isn’t called unreadable', async () => {
  vi.stubGlobal('Worker', LostWorker);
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

  // Nor is it needed once the server has the video, as after it has refused the words.
  const { videoUrl, coverUrl } = draft.video!;
  await drafts.save({ ...drafts.latest!, arrived: { [videoUrl]: 'pv/1.mp4', [coverUrl]: 'pi/1.jpg' } });
  await (await open()).page.submit();
  await vi.waitFor(() => expect(published).toMatchObject([{ video: { videoUrl: 'pv/1.mp4' } }]));
  await idle();
});

it('a photo that can’t be made smaller is tried again with the post, not with each letter that is written', async () => {
  const { services, photo, open } = await startPhone();
  const { draft } = await open();
  const chosen = await photo('a');
  const find = vi.spyOn(services.device.files, 'find').mockResolvedValue(undefined);
  draft.setMedia([chosen]);
  for (const text of ['h', 'he', 'hey']) {
    draft.input.reset(text);
    await new Promise((resolve) => setTimeout(resolve));
  }
  expect(find).toHaveBeenCalledOnce();
});

it('a post that is open already goes to the place whose visitor comes back to it, and names it', async () => {
  const { published, open } = await startPhone();
  const { page, draft } = await open();
  // As its page has done.
  await ClubClub.getClubDetail(201);
  page.reopened({ clubId: 201 });
  await vi.waitFor(() => expect(page.checkInPlace?.name).toBe('月下酒窖'));
  draft.input.reset('到了');
  await page.submit();
  await vi.waitFor(() => expect(published).toMatchObject([{ content: '到了', clubId: 201 }]));
  await idle();
});

it('a full phone keeps no draft, and says so, but sends the post', async () => {
  const { services, published, photo, open } = await startPhone();
  const { page, draft, close, leave } = await open('save');
  draft.input.reset('没地方了');
  draft.setMedia([await photo('a')]);
  vi.spyOn(services.store, 'setString').mockResolvedValue(false);
  await leave();
  expect(close).not.toHaveBeenCalled();
  expect(overlay.toast?.text).toContain('空间不足');
  await page.submit();
  (await nextUpload()).answer(200);
  await vi.waitFor(() => expect(published).toHaveLength(1));
  await idle();
});

it('a post on its way shows nothing to the next account, and goes on when its own returns', async () => {
  const { services, published, photo, open } = await startPhone();
  const { page, draft } = await open();
  draft.input.reset('晚安');
  draft.setMedia([await photo('a')]);
  await page.submit();
  const upload = await nextUpload();
  overlay.closeToast();
  await services.currentUser.session.end(services.reportError);
  expect(publishProgress.uploading).toBe(false);
  upload.answer(503);
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect([uploads, overlay.toast, published]).toEqual([[], undefined, []]);

  await services.currentUser.setToken('next');
  void submissionsOf(services).resume([postSubmission]);
  (await nextUpload()).answer(200);
  await vi.waitFor(() => expect(published).toMatchObject([{ content: '晚安' }]));
  await idle();
});

it('nothing is sent that is empty or holds a blocked word, and nobody who is banned writes', async () => {
  const { open } = await startPhone();
  const { page, draft, close } = await open();
  draft.input.reset('   ');
  await page.submit();
  draft.input.reset('加我微信');
  void page.submit();
  await vi.waitFor(() => expect(navigator.open).toHaveLength(2));
  expect(close).not.toHaveBeenCalled();
  navigator.close(navigator.top!);

  const banned = await startPhone({ bans: [{ banType: UserBanType.BAN_POST, isBan: true, reason: '广告' }] });
  const closing = new AbortController();
  const left = new PublishController(banned.services, closing.signal, undefined, {
    close() {},
    askToKeep: async () => undefined,
  });
  left.ready();
  closing.abort();
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(navigator.open).toHaveLength(1);
  const visit = await banned.open();
  await vi.waitFor(() => expect(navigator.open).toHaveLength(2));
  navigator.close(navigator.top!);
  await vi.waitFor(() => expect(visit.close).toHaveBeenCalled());
});
