import { create } from '@bufbuild/protobuf';
import { Code, ConnectError, type Interceptor } from '@connectrpc/connect';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { NetworkFault } from '@/api/client/FaultyNetwork';
import { messageToJsonMap } from '@/api/client/protoJson';
import { ApplyClubReqSchema, PlaceCategory } from '@/api/schema/gen/club/v1/club_pb';
import { PostReplyPerm, PostStatus, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { createDeferred } from '@/app/createDeferred';
import { navigator } from '@/app/navigation/Navigator';
import type { Services } from '@/app/services';
import { submissionsOf } from '@/app/sync/Submissions';
import { placeSubmission } from '@/city/places/form/placeSubmission';
import type { LocalPath } from '@/device/files';
import type { GalleryAsset } from '@/device/gallery';
import { forwardSubmission } from '@/feed/share/forwardSubmission';
import { AppWorld, type Person, PhoneStorage } from '@/im/service/testWorld';
import { PostComments } from '@/post/comments/PostComments';
import { MediaCompressor } from '@/post/publish/MediaCompressor';
import { postDraftsOf } from '@/post/publish/PostDrafts';
import { postPublisherOf } from '@/post/publish/PostPublisher';
import { PublishController } from '@/post/publish/PublishController';
import { FastReply } from '@/post/reply/FastReply';
import { CommentPanelController } from '@/post/writing/CommentPanelController';
import { commentSubmission } from '@/post/writing/commentSubmission';
import { overlay } from '@/ui_kit/feedback/overlay';
import { resumeSubmissions } from './resumeSubmissions';

vi.setConfig({ testTimeout: 30_000 });

let world: AppWorld;
let ann: Person;
let ben: Person;
beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  world = await AppWorld.start();
  [ann, ben] = [world.person('安'), world.person('本')];
});
afterEach(async () => {
  vi.useRealTimers();
  await world.end();
});

/** Fields that posts and comments have in common on the server. */
const withoutAttachments = {
  mentions: {},
  images: [],
  image: '',
  address: '',
  lat: 31.2,
  lng: 121.4,
  clubId: 0,
};

/** Publishes a post by Ann with a comment and so many replies that the app loads them in several pages. */
function createCommentedPost() {
  const { posts } = world.backend;
  const post = posts.publish({
    ...withoutAttachments,
    author: ann.id,
    content: '早',
    adminCode: '',
    sourceId: 0,
    status: PostStatus.NORMAL,
    visible: PostVisible.PUBLIC,
    replyPerm: PostReplyPerm.UNLIMITED,
    freeDownload: true,
    hiddenInMap: false,
  });
  const addComment = (content: string, threadId: number) =>
    posts.addComment({
      ...withoutAttachments,
      postId: post.id,
      author: ann.id,
      content,
      threadId,
      replyId: threadId,
    });
  const comment = addComment('有人吗', 0);
  for (let count = 0; count < 14; count++) addComment(`第${count}句`, comment.id);
  return { postId: post.id, replyId: comment.id };
}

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
  post: (services) =>
    postPublisherOf(services).publish({ post: draft, media: [], compressor: new MediaCompressor(services) }),
  comment: (services) =>
    submissionsOf(services).submit(commentSubmission, {
      postId: createCommentedPost().postId,
      content: '在',
    }),
  reply: (services) =>
    submissionsOf(services).submit(commentSubmission, { ...createCommentedPost(), content: '在' }),
  forward: (services) => submissionsOf(services).submit(forwardSubmission, createCommentedPost().postId),
  place: (services) =>
    submissionsOf(services).submit(placeSubmission, messageToJsonMap(ApplyClubReqSchema, bar)),
};

/** Submits a picture without text. The picture has already been uploaded. */
const submitPicture: Record<
  string,
  (services: Services, picture: string, postId: number) => Promise<unknown>
> = {
  post(services, picture) {
    const media = [{ path: picture as LocalPath, width: 3, height: 4 }] as GalleryAsset[];
    const post = {
      ...draft,
      text: '',
      media: media.map(({ path }) => path),
      arrived: { [picture]: picture },
    };
    const prepared = { compress: async () => new Blob(), progressOf: () => 1, stop() {} };
    return postPublisherOf(services).publish({
      post,
      media,
      compressor: prepared as unknown as MediaCompressor,
    });
  },
  comment: (services, image, postId) =>
    submissionsOf(services).submit(commentSubmission, { postId, content: '', image }),
};

/** The number of posts, comments and places that Ben has created on the server. */
const countCreatedByBen = () => {
  const { posts, clubs } = world.backend;
  const places = [...clubs.all.values()].filter(({ owner }) => owner === ben.id);
  return [...posts.of(ben.id), ...posts.commentsBy(ben.id), ...places].length;
};

/** After this time, the simulated server no longer treats an identical post as a repeated request. */
const waitOneMinute = () => vi.setSystemTime(Date.now() + 60_000);

type Fault = 'killed before sending' | 'killed before the reply' | 'reply lost' | 'offline';

/** Causes a fault in the first call that submits something. */
const faultOnce = (fault: Fault, onFault: () => void): Interceptor => {
  let isOver = false;
  return (next) => async (call) => {
    const isSubmission = /^(publish|forward|applyClub)$/i.test(call.method.name);
    if (isOver || !isSubmission) return next(call);
    isOver = true;
    if (fault === 'offline') throw new ConnectError('no network', Code.Unavailable);
    if (fault !== 'killed before sending') await next(call);
    onFault();
    if (fault === 'reply lost') throw new ConnectError('too late', Code.DeadlineExceeded);
    return new Promise(() => {});
  };
};

const faults: [description: string, Fault][] = [
  ['the app is killed before it sends the request', 'killed before sending'],
  ['the app is killed before it receives the reply', 'killed before the reply'],
  ['the first reply is lost', 'reply lost'],
  ['the phone is offline at first', 'offline'],
];
const faultySubmissions = Object.keys(submit).flatMap((kind) =>
  faults.map((fault) => [kind, ...fault] as const),
);

it.each(faultySubmissions)('creates a %s exactly once even if %s', async (kind, _, fault) => {
  const phoneStorage = new PhoneStorage();
  const killed = createDeferred();
  const onFault = () => {
    waitOneMinute();
    if (fault.startsWith('killed')) killed.resolve();
  };
  const { services } = await world.openApp(ben, {
    phoneStorage,
    interceptors: [faultOnce(fault, onFault)],
  });
  await Promise.race([submit[kind]!(services), killed.promise]);

  const restarted = await world.openApp(ben, { phoneStorage });
  await resumeSubmissions(restarted.services);
  expect(countCreatedByBen()).toBe(1);
  expect(submissionsOf(restarted.services).hasPending).toBe(false);
});

it.each([
  ['post', '发布失败：内容已存为草稿'],
  ['comment', '评论没有发出，还在输入框里'],
  ['place', '地点可能没有提交成功，填写的内容还在'],
])('days later, the app says that a %s was never sent, and restores it', async (kind, toast) => {
  const phoneStorage = new PhoneStorage();
  const killed = createDeferred();
  const interceptors = [faultOnce('killed before sending', killed.resolve)];
  const firstRun = await world.openApp(ben, { phoneStorage, interceptors });
  void submit[kind]!(firstRun.services);
  await killed.promise;

  vi.setSystemTime(Date.now() + 2 * 24 * 60 * 60_000);
  const { services } = await world.openApp(ben, { phoneStorage });
  await resumeSubmissions(services);
  expect(countCreatedByBen()).toBe(0);
  expect(overlay.toast?.text).toBe(toast);
  expect(postDraftsOf(services).latest?.text).toBe(kind === 'post' ? draft.text : undefined);
});

it.each(Object.keys(submitPicture))(
  'creates a second %s if only its picture differs from the first one',
  async (kind) => {
    const { postId } = createCommentedPost();
    const first = await world.openApp(ben);
    await submitPicture[kind]!(first.services, 'seed/posts/one.jpg', postId);
    const { services } = await world.openApp(ben, { interceptors: [faultOnce('offline', () => {})] });
    await submitPicture[kind]!(services, 'seed/posts/other.jpg', postId);
    expect(countCreatedByBen()).toBe(2);
  },
);

/** Ben's posts and comments, except deleted posts. */
const visibleFromBen = () => {
  const { posts } = world.backend;
  const existing = posts.of(ben.id).filter(({ status }) => status !== PostStatus.RECYCLED_BY_AUTHOR);
  return [...existing, ...posts.commentsBy(ben.id)];
};

/** The two text fields for comments. */
const fields = {
  comment(services: Services, { postId }: ReturnType<typeof createCommentedPost>) {
    const panel = new CommentPanelController(services, new PostComments(services, postId));
    panel.ready();
    const { input } = panel.draft;
    return { read: () => input.text, write: input.append, send: panel.send };
  },
  'quick reply'(services: Services, { postId, replyId }: ReturnType<typeof createCommentedPost>) {
    const reply = new FastReply(services, postId, replyId, () => {});
    reply.ready();
    return { read: () => reply.text, write: reply.write, send: reply.send };
  },
};

const outcomes = [
  ['is accepted', 'isn’t restored'],
  ['is refused', 'returns to its text field'],
  ['gets no reply', 'returns to its text field'],
] as const;
const fieldNames = ['comment', 'quick reply'] as const;
const fieldOutcomes = fieldNames.flatMap((kind) => outcomes.map((outcome) => [kind, ...outcome] as const));

it.each(fieldOutcomes)('after a restart, the text of a %s that %s %s', async (kind, outcome, effect) => {
  const scene = createCommentedPost();
  const phoneStorage = new PhoneStorage();
  const first = await world.openApp(ben, { phoneStorage });
  await first.services.bans.refresh();
  const field = fields[kind](first.services, scene);
  field.write('在');
  first.network.fault = 'killed';
  void field.send();
  await vi.waitFor(() => expect(submissionsOf(first.services).hasPending).toBe(true));

  const answer = createDeferred();
  const answerLate: Interceptor = (next) => async (call) => {
    if (call.method.name !== 'Publish') return next(call);
    await answer.promise;
    if (outcome === 'is accepted') return next(call);
    throw new ConnectError(outcome, outcome === 'is refused' ? Code.InvalidArgument : Code.Unavailable);
  };
  const { services } = await world.openApp(ben, { phoneStorage, interceptors: [answerLate] });
  const resuming = resumeSubmissions(services);
  const reopenedField = fields[kind](services, scene);
  expect(reopenedField.read()).toBe('');
  reopenedField.write('吗');
  answer.resolve();
  await resuming;
  const isRestored = effect === 'returns to its text field';
  expect(reopenedField.read()).toBe(isRestored ? '在吗' : '吗');
  expect(visibleFromBen()).toHaveLength(isRestored ? 0 : 1);
});

/**
 * Publishes a post whose reply doesn't arrive. Returns the actions with which Ben can continue from the
 * restored draft once the network works again.
 */
async function publishWithoutReply(fault: NetworkFault) {
  const { services, network } = await world.openApp(ben);
  const open = async () => {
    const { signal } = new AbortController();
    const page = new PublishController(services, signal, undefined, {
      close() {},
      confirmLeave: async () => 'discard',
    });
    page.ready();
    await vi.waitFor(() => expect(page.draft.input.text).toBe(postDraftsOf(services).latest?.text ?? ''));
    return page;
  };
  const publish = vi.spyOn(postPublisherOf(services), 'publish');
  const send = async (page: PublishController) => {
    await page.submit();
    await publish.mock.results.at(-1)!.value;
  };
  const first = await open();
  first.draft.input.reset('晚按');
  network.fault = fault;
  await send(first);
  network.repair();
  const page = await open();
  return {
    'sent again': () => send(page),
    'corrected and sent'() {
      page.draft.input.reset('晚安');
      return send(page);
    },
    'made private and sent'() {
      page.draft.changeSettings({ visible: PostVisible.PRIVATE });
      return send(page);
    },
    discarded: page.leave,
  };
}

/**
 * Waits for the warning that an earlier version may exist,
 * and closes it. Only the button in the dialog can close it.
 */
async function dismissDuplicateWarning(content: string) {
  await vi.waitFor(
    () => expect(navigator.top?.props).toMatchObject({ title: '之前的版本可能已经发布', content }),
    { timeout: 10_000 },
  );
  expect(navigator.isBlocked).toBe(true);
  navigator.close(navigator.top!);
}

const firstVersion = { content: '晚按', visible: PostVisible.PUBLIC };

it.each([
  ['shows no warning', 'sent again', [firstVersion]],
  ['warns the user', 'corrected and sent', [{ ...firstVersion, content: '晚安' }, firstVersion]],
  [
    'warns the user',
    'made private and sent',
    [{ ...firstVersion, visible: PostVisible.PRIVATE }, firstVersion],
  ],
  ['warns the user', 'discarded', [firstVersion]],
] as const)(
  '%s if the reply to a new post was lost and its restored draft is %s',
  async (reaction, act, posts) => {
    const draft = await publishWithoutReply('replies lost');
    waitOneMinute();
    const acting = draft[act]();
    if (reaction === 'warns the user') await dismissDuplicateWarning('晚按');
    await acting;
    expect(visibleFromBen()).toMatchObject(posts);
    expect(navigator.top).toBeUndefined();
  },
);

it('warns that the first version of a comment exists when the user sends a corrected one', async () => {
  const { services, network } = await world.openApp(ben);
  const field = fields.comment(services, createCommentedPost());
  await services.bans.refresh();
  field.write('晚按');
  network.fault = 'replies lost';
  await field.send();
  expect(field.read()).toBe('晚按');
  network.repair();
  waitOneMinute();
  field.write('！');
  await field.send();
  await dismissDuplicateWarning('晚按');
  expect(visibleFromBen().map(({ content }) => content)).toEqual(['晚按', '晚按！']);
  await vi.waitFor(() => expect(submissionsOf(services).hasPending).toBe(false));
});

it('publishes a corrected post without a warning if the first version never reached the server', async () => {
  const draft = await publishWithoutReply('offline');
  await draft['corrected and sent']();
  expect(visibleFromBen()).toMatchObject([{ content: '晚安' }]);
  expect(navigator.top).toBeUndefined();
});
