/*
 * Checks that submissions survive a killed app, a lost response or a missing network without being
 * lost or created twice. `faultOnce` breaks the first submitting call of an app, and a second app
 * opened with the same `PhoneStorage` then runs `resumeSubmissions`. The scene counts what the
 * back end has created for Ben. The tables `submit` and `submitPicture` supply one way of
 * submitting for each kind, and their keys become the test cases.
 */
import { create } from '@bufbuild/protobuf';
import { Code, ConnectError, type Interceptor } from '@connectrpc/connect';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { messageToJsonMap } from '@/api/client/protoJson';
import { ApplyClubReqSchema, PlaceCategory } from '@/api/schema/gen/club/v1/club_pb';
import { PostReplyPerm, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { createDeferred } from '@/app/createDeferred';
import type { Services } from '@/app/services';
import { submissionsOf } from '@/app/sync/Submissions';
import { placeSubmission } from '@/city/places/form/placeSubmission';
import { forwardSubmission } from '@/feed/share/forwardSubmission';
import { MediaCompressor } from '@/post/publish/MediaCompressor';
import { postDraftsOf } from '@/post/publish/PostDrafts';
import { publishPost } from '@/post/publish/postSubmission';
import { commentSubmission } from '@/post/writing/commentSubmission';
import { PhoneStorage } from '@/test/testWorld';
import { overlay } from '@/ui_kit/feedback/overlay';
import { resumeSubmissions } from './resumeSubmissions';
import { advanceClockByOneMinute, SubmissionScene } from './testSubmissions';

vi.mock('@/device/pictures/pictures', () => import('@/post/publish/fakePictures'));

vi.setConfig({ testTimeout: 30_000 });

let scene: SubmissionScene;
beforeEach(async () => {
  // Fakes `Date` alone, so that tests can move the clock while promises and timers work as usual.
  vi.useFakeTimers({ toFake: ['Date'] });
  scene = await SubmissionScene.open();
});
afterEach(async () => {
  vi.useRealTimers();
  await scene.world.end();
});

/**
 * The trailing space matters: a draft that returns after a failure is compared with this text
 * exactly.
 */
const draft = {
  id: 1,
  text: '晚安 ',
  mentions: {},
  media: [],
  visible: PostVisible.PUBLIC,
  hiddenInMap: false,
  replyPerm: PostReplyPerm.UNLIMITED,
  freeDownload: true,
};
const bar = create(ApplyClubReqSchema, { name: '月下酒窖', placeCategory: PlaceCategory.BAR });

/** Submits one item of each kind. */
const submit: Record<string, (services: Services) => Promise<unknown>> = {
  post: (services) => publishPost(services, draft, new MediaCompressor(services)),
  comment: (services) =>
    submissionsOf(services).submit(commentSubmission, {
      postId: scene.createCommentedPost().postId,
      content: '在',
    }),
  // Passes everything that `createCommentedPost` returns, whereas the plain comment above takes
  // just the `postId`.
  reply: (services) =>
    submissionsOf(services).submit(commentSubmission, { ...scene.createCommentedPost(), content: '在' }),
  'forwarded post': (services) =>
    submissionsOf(services).submit(forwardSubmission, scene.createCommentedPost().postId),
  place: (services) =>
    submissionsOf(services).submit(placeSubmission, messageToJsonMap(ApplyClubReqSchema, bar)),
};

/** Submits a picture without text. The picture has already been uploaded to the given path. */
const submitPicture: Record<
  string,
  (services: Services, picture: string, postId: number) => Promise<unknown>
> = {
  async post(services, picture) {
    const { path } = await services.device.gallery.add(new Blob([picture]));
    // `arrived` maps the local path of the picture to its uploaded path, so the post refers to a
    // picture that is already on the server.
    const post = { ...draft, text: '', media: [path], arrived: { [path]: picture } };
    await publishPost(services, post, new MediaCompressor(services));
  },
  comment: (services, image, postId) =>
    submissionsOf(services).submit(commentSubmission, { postId, content: '', image }),
};

type Fault = 'killed before sending' | 'killed before the reply' | 'reply lost' | 'offline';

/** Causes a fault in the first call that submits something, and then calls `onFault`. */
const faultOnce = (fault: Fault, onFault: () => void): Interceptor => {
  // Belongs to one interceptor, so each app opened with a new `faultOnce` gets its own single
  // fault.
  let isOver = false;
  return (next) => async (call) => {
    const isSubmission = /^(publish|forward|applyClub)$/i.test(call.method.name);
    if (isOver || !isSubmission) return next(call);
    // Set before anything is awaited, so that a second submission arriving in the meantime isn't
    // disturbed too.
    isOver = true;
    const reachesServer = fault === 'killed before the reply' || fault === 'reply lost';
    // The server handles the request, but its response is dropped. The item then exists although
    // the app hasn't learned of it, which is the case where a careless retry creates a duplicate.
    if (reachesServer) await next(call);
    onFault();
    if (fault === 'offline') throw new ConnectError('no network', Code.Unavailable);
    if (fault === 'reply lost') throw new ConnectError('too late', Code.DeadlineExceeded);
    // A killed app gets neither a response nor an error, so this promise never settles.
    return new Promise(() => {});
  };
};

const faults: [description: string, Fault][] = [
  ['the app is killed before it sends the request', 'killed before sending'],
  ['the app is killed before it receives the response', 'killed before the reply'],
  ['the first response is lost', 'reply lost'],
  ['the phone is offline at first', 'offline'],
];
/**
 * Five kinds times four faults give twenty cases.
 */
const faultySubmissions = Object.keys(submit).flatMap((kind) =>
  faults.map((fault) => [kind, ...fault] as const),
);

it.each(faultySubmissions)('a submitted %s is created exactly once even if %s', async (kind, _, fault) => {
  const phoneStorage = new PhoneStorage();
  const killed = createDeferred();
  const onFault = vi.fn(() => {
    advanceClockByOneMinute();
    if (fault.startsWith('killed')) killed.resolve();
  });
  const { services } = await scene.world.openApp(scene.ben, {
    phoneStorage,
    interceptors: [faultOnce(fault, onFault)],
  });
  // After a kill the submission never settles, so `killed` ends the wait. With the other two
  // faults nothing resolves `killed`, and the first app must finish the submission by itself.
  await Promise.race([submit[kind]!(services), killed.promise]);
  expect(onFault).toHaveBeenCalled();

  const restarted = await scene.world.openApp(scene.ben, { phoneStorage });
  // Runs after every fault. Where the first app has already succeeded, this shows that a restart
  // doesn't send the item again.
  await resumeSubmissions(restarted.services);
  expect(scene.countCreatedByBen()).toBe(1);
  expect(submissionsOf(restarted.services).hasPending).toBe(false);
});

// `reply` and `forwarded post` are not in this list.
it.each([
  ['post', '发布失败：内容已存为草稿'],
  ['comment', '评论没有发出，还在输入框里'],
  ['place', '地点可能没有提交成功，填写的内容还在'],
])('the user sees a message if a %s is still unsent after two days', async (kind, toast) => {
  const phoneStorage = new PhoneStorage();
  const killed = createDeferred();
  const interceptors = [faultOnce('killed before sending', killed.resolve)];
  const firstRun = await scene.world.openApp(scene.ben, { phoneStorage, interceptors });
  // Not awaited, because the fault leaves the call open forever. `killed` resolves as soon as the
  // fault has happened.
  void submit[kind]!(firstRun.services);
  await killed.promise;

  // The clock moves before the second app opens, so the submission is already two days old when it
  // is resumed. The count of 0 below shows that it is then given up, not sent late.
  vi.setSystemTime(Date.now() + 2 * 24 * 60 * 60_000);
  const { services } = await scene.world.openApp(scene.ben, { phoneStorage });
  await resumeSubmissions(services);
  expect(scene.countCreatedByBen()).toBe(0);
  expect(overlay.toast?.text).toBe(toast);
  // An unsent post must be found again among the drafts. For the other kinds, no post draft may
  // appear.
  expect(postDraftsOf(services).latest?.text).toBe(kind === 'post' ? draft.text : undefined);
});

it.each(Object.keys(submitPicture))(
  'a %s with a new picture isn’t mistaken for a duplicate, even if the text is the same',
  async (kind) => {
    const { postId } = scene.createCommentedPost();
    const first = await scene.world.openApp(scene.ben);
    // Creates the first item without a fault. It has an empty text, just like the second one, so
    // that only the pictures differ.
    await submitPicture[kind]!(first.services, 'seed/posts/one.jpg', postId);
    // After a failure, the app searches for an identical item before it sends the picture again.
    const onFault = vi.fn();
    const { services } = await scene.world.openApp(scene.ben, {
      interceptors: [faultOnce('offline', onFault)],
    });
    await submitPicture[kind]!(services, 'seed/posts/other.jpg', postId);
    expect(onFault).toHaveBeenCalled();
    // One item from each app. If the search for an identical item compared just the texts, it
    // would take the first for the second, and the count would stay at 1.
    expect(scene.countCreatedByBen()).toBe(2);
  },
);
