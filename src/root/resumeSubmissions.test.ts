import { create } from '@bufbuild/protobuf';
import { Code, ConnectError, type Interceptor } from '@connectrpc/connect';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { NetworkFault } from '@/api/client/FaultyNetwork';
import { messageToJsonMap } from '@/api/client/protoJson';
import { ApplyClubReqSchema, PlaceCategory } from '@/api/schema/gen/club/v1/club_pb';
import { PostReplyPerm, PostStatus, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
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

const plain = { mentions: {}, images: [], image: '', address: '', lat: 31.2, lng: 121.4, clubId: 0 };

/** Ann's post, with a comment under which more has been said than a phone loads at once. */
function talk() {
  const { posts } = world.backend;
  const settings = { hiddenInMap: false, freeDownload: true, visible: PostVisible.PUBLIC };
  const status = { replyPerm: PostReplyPerm.UNLIMITED, status: PostStatus.NORMAL, sourceId: 0 };
  const post = posts.publish({
    author: ann.id,
    content: '早',
    adminCode: '',
    ...plain,
    ...settings,
    ...status,
  });
  const say = (content: string, threadId: number) =>
    posts.addComment({ postId: post.id, author: ann.id, ...plain, content, threadId, replyId: threadId });
  const comment = say('有人吗', 0);
  for (let count = 0; count < 14; count++) say(`第${count}句`, comment.id);
  return { postId: post.id, replyId: comment.id };
}

const draft = {
  ...{ id: 1, text: '晚安 ', mentions: {}, media: [], visible: PostVisible.PUBLIC, hiddenInMap: false },
  ...{ replyPerm: PostReplyPerm.UNLIMITED, freeDownload: true },
};
const bar = create(ApplyClubReqSchema, { name: '月下酒窖', placeCategory: PlaceCategory.BAR });

const submissions: Record<string, (services: Services) => Promise<unknown>> = {
  post: (services) =>
    postPublisherOf(services).publish({ post: draft, media: [], compressor: new MediaCompressor(services) }),
  comment: (services) =>
    submissionsOf(services).submit(commentSubmission, { postId: talk().postId, content: '在' }),
  reply: (services) => submissionsOf(services).submit(commentSubmission, { ...talk(), content: '在' }),
  forward: (services) => submissionsOf(services).submit(forwardSubmission, talk().postId),
  place: (services) =>
    submissionsOf(services).submit(placeSubmission, messageToJsonMap(ApplyClubReqSchema, bar)),
};

/** A picture without a word, which has been uploaded already. */
const pictures: Record<string, (services: Services, picture: string, postId: number) => Promise<unknown>> = {
  post(services, picture) {
    const media = [{ path: picture as LocalPath, width: 3, height: 4 }] as GalleryAsset[];
    const post = {
      ...draft,
      text: '',
      media: media.map(({ path }) => path),
      arrived: { [picture]: picture },
    };
    const prepared = { take: async () => new Blob(), shareOf: () => 1, stop() {} };
    return postPublisherOf(services).publish({
      post,
      media,
      compressor: prepared as unknown as MediaCompressor,
    });
  },
  comment: (services, image, postId) =>
    submissionsOf(services).submit(commentSubmission, { postId, content: '', image }),
};

/** What Ben has made. */
const made = () => {
  const { posts, clubs } = world.backend;
  const places = [...clubs.all.values()].filter(({ owner }) => owner === ben.id);
  return [...posts.of(ben.id), ...posts.commentsBy(ben.id), ...places].length;
};

/** Meanwhile a server has forgotten that it has heard the same before. */
const later = () => vi.setSystemTime(Date.now() + 60_000);

type Fault = 'killed before it left' | 'killed before the answer' | 'answer lost' | 'offline';

const faultOnce = (fault: Fault, onFault: () => void): Interceptor => {
  let isOver = false;
  return (next) => async (call) => {
    if (isOver || !/^(publish|forward|applyClub)$/i.test(call.method.name)) return next(call);
    isOver = true;
    if (fault === 'offline') throw new ConnectError('no network', Code.Unavailable);
    const answer = fault === 'killed before it left' ? undefined : await next(call);
    onFault();
    if (answer && fault === 'answer lost') throw new ConnectError('too late', Code.DeadlineExceeded);
    return new Promise(() => {});
  };
};

it.each(
  Object.keys(submissions).flatMap((kind) =>
    (['killed before it left', 'killed before the answer', 'answer lost', 'offline'] as const).map(
      (fault) => [kind, fault] as const,
    ),
  ),
)('a %s is there once: %s', async (kind, fault) => {
  const phoneStorage = new PhoneStorage();
  let kill = () => {};
  const killed = new Promise<void>((resolve) => {
    kill = resolve;
  });
  const onFault = () => {
    later();
    if (fault.startsWith('killed')) kill();
  };
  const { services } = await world.openApp(ben, { phoneStorage, interceptors: [faultOnce(fault, onFault)] });
  await Promise.race([submissions[kind]!(services), killed]);
  const next = await world.openApp(ben, { phoneStorage });
  await resumeSubmissions(next.services);
  expect(made()).toBe(1);
  expect(submissionsOf(next.services).hasPending).toBe(false);
});

it.each([
  ['post', '发布失败：内容已存为草稿'],
  ['comment', '评论没有发出，还在输入框里'],
  ['place', '地点可能没有提交成功，填写的内容还在'],
])(
  'whoever closed the app on a %s that was still to leave hears days later where it is',
  async (kind, toast) => {
    const phoneStorage = new PhoneStorage();
    const killed = new Promise<void>((kill) => {
      const interceptors = [faultOnce('killed before it left', kill)];
      void world
        .openApp(ben, { phoneStorage, interceptors })
        .then(({ services }) => submissions[kind]!(services));
    });
    await killed;
    vi.setSystemTime(Date.now() + 2 * 24 * 60 * 60_000);
    const { services } = await world.openApp(ben, { phoneStorage });
    await resumeSubmissions(services);
    const post = postDraftsOf(services).latest?.text;
    expect([made(), post, overlay.toast?.text]).toEqual([0, kind === 'post' ? draft.text : undefined, toast]);
  },
);

it.each(Object.keys(pictures))('a picture without words isn’t taken for the %s before it', async (kind) => {
  const { postId } = talk();
  const first = await world.openApp(ben);
  await pictures[kind]!(first.services, 'seed/posts/one.jpg', postId);
  const { services } = await world.openApp(ben, { interceptors: [faultOnce('offline', () => {})] });
  await pictures[kind]!(services, 'seed/posts/other.jpg', postId);
  expect(made()).toBe(2);
});

it('what is sent while an earlier run is gone on with isn’t sent again in its turn', async () => {
  const { services } = await world.openApp(ben);
  const submissions = submissionsOf(services);
  const send = vi.fn(async () => 'made');
  const kind = { name: 'note', send, findExisting: async () => undefined };
  const sending = submissions.submit(kind, 'new');
  await submissions.resume([kind]);
  await sending;
  expect(send).toHaveBeenCalledOnce();
});

it('what its user sends again while the phone looks for it is his to finish', async () => {
  const { services } = await world.openApp(ben);
  const submissions = submissionsOf(services);
  const onSuccess = vi.fn();
  const kind = { name: 'note', findExisting: async (): Promise<string | undefined> => undefined, onSuccess };
  const unanswered = () => Promise.reject(new ConnectError('no network', Code.Unavailable));
  await submissions.submit({ ...kind, send: unanswered }, 'mine');
  let answer = (_: string) => {};
  const answered = new Promise<string>((resolve) => (answer = resolve));
  const send = () => answered;
  let sending: Promise<unknown> | undefined;
  const findExisting = async () => {
    sending = submissions.submit({ ...kind, send }, 'mine');
    return 'made';
  };
  await submissions.resume([{ ...kind, send, findExisting }]);
  expect([onSuccess.mock.calls.length, submissions.hasPending]).toEqual([0, true]);
  answer('made');
  await sending;
  expect([onSuccess.mock.calls.length, submissions.hasPending]).toEqual([1, false]);
});

it('what is found while its account logs out waits until that returns', async () => {
  const { services } = await world.openApp(ben);
  const submissions = submissionsOf(services);
  const onSuccess = vi.fn();
  const kind = {
    name: 'note',
    send: () => Promise.reject(new ConnectError('no network', Code.Unavailable)),
    findExisting: async (): Promise<string | undefined> => undefined,
    onSuccess,
  };
  await submissions.submit(kind, 'mine');
  const findExisting = async () => {
    void services.currentUser.session.end(services.reportError);
    return 'made';
  };
  await submissions.resume([{ ...kind, findExisting }]);
  expect([onSuccess.mock.calls.length, submissions.hasPending]).toEqual([0, true]);
});

it('what is looked for in vain while its account logs out isn’t sent by the next one', async () => {
  const { services } = await world.openApp(ben);
  const submissions = submissionsOf(services);
  const send = vi.fn(() => Promise.reject(new ConnectError('too late', Code.DeadlineExceeded)));
  const findExisting = async () => void services.currentUser.session.end(services.reportError);
  await submissions.submit({ name: 'note', send, findExisting }, 'mine');
  expect([send.mock.calls.length, submissions.hasPending]).toEqual([1, true]);
});

/** What Ben has said, and not taken back. */
const said = () => {
  const { posts } = world.backend;
  const kept = posts.of(ben.id).filter(({ status }) => status !== PostStatus.RECYCLED_BY_AUTHOR);
  return [...kept, ...posts.commentsBy(ben.id)];
};

/** Where a comment is written. */
const fields = {
  comment(services: Services, { postId }: ReturnType<typeof talk>) {
    const panel = new CommentPanelController(services, new PostComments(services, postId));
    panel.ready();
    const { input } = panel.draft;
    return { read: () => input.text, write: input.append, send: panel.send };
  },
  'fast reply'(services: Services, { postId, replyId }: ReturnType<typeof talk>) {
    const reply = new FastReply(services, postId, replyId, () => {});
    reply.ready();
    return { read: () => reply.text, write: reply.write, send: reply.send };
  },
};

it.each(
  (['comment', 'fast reply'] as const).flatMap((kind) =>
    (['arrives', 'is refused', 'gets no answer'] as const).map((end) => [kind, end] as const),
  ),
)('a %s of an earlier run is on its way or in its field, never both: it %s', async (kind, end) => {
  const scene = talk();
  const phoneStorage = new PhoneStorage();
  const first = await world.openApp(ben, { phoneStorage });
  await first.services.bans.refresh();
  const field = fields[kind](first.services, scene);
  field.write('在');
  first.network.fault = 'killed';
  void field.send();
  await vi.waitFor(() => expect(submissionsOf(first.services).hasPending).toBe(true));

  let go = () => {};
  const isLetGo = new Promise<void>((resolve) => (go = resolve));
  const slow: Interceptor = (next) => async (call) => {
    if (call.method.name !== 'Publish') return next(call);
    await isLetGo;
    if (end === 'arrives') return next(call);
    throw new ConnectError(end, end === 'is refused' ? Code.InvalidArgument : Code.Unavailable);
  };
  const { services } = await world.openApp(ben, { phoneStorage, interceptors: [slow] });
  const resumed = resumeSubmissions(services);
  const again = fields[kind](services, scene);
  expect(again.read()).toBe('');
  again.write('吗');
  go();
  await resumed;
  expect([again.read(), said().length]).toEqual(end === 'arrives' ? ['吗', 1] : ['在吗', 0]);
});

/** Ben's post got no answer. He looks at its draft once there is a line. */
async function publishWithoutAnswer(trouble: NetworkFault) {
  const { services, network } = await world.openApp(ben);
  const open = async () => {
    const { signal } = new AbortController();
    const page = new PublishController(services, signal, undefined, {
      close() {},
      askToSave: async () => 'discard',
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
  network.fault = trouble;
  await send(first);
  network.repair();
  const page = await open();
  return {
    'sends it again': () => send(page),
    'corrects it'() {
      page.draft.input.reset('晚安');
      return send(page);
    },
    'sends it for himself alone'() {
      page.draft.change({ visible: PostVisible.PRIVATE });
      return send(page);
    },
    'throws it away': page.leave,
  };
}

/** Only by its buttons can he leave the question behind. */
async function readThatItIsThere(content: string) {
  await vi.waitFor(
    () => expect(navigator.top?.props).toMatchObject({ title: '之前的版本可能已经发布', content }),
    { timeout: 10_000 },
  );
  expect(navigator.isBlocked).toBe(true);
  navigator.close(navigator.top!);
}

const there = { content: '晚按', visible: PostVisible.PUBLIC };

it.each([
  ['sends it again', [there], false],
  ['corrects it', [{ ...there, content: '晚安' }, there], true],
  ['sends it for himself alone', [{ ...there, visible: PostVisible.PRIVATE }, there], true],
  ['throws it away', [there], true],
] as const)(
  'who has a post’s draft back though it is there, and %s, hears of it unless it is what he wants',
  async (act, posts, isTold) => {
    const draft = await publishWithoutAnswer('replies lost');
    later();
    const acting = draft[act]();
    if (isTold) await readThatItIsThere('晚按');
    await acting;
    expect(said()).toMatchObject(posts);
    expect(navigator.top).toBeUndefined();
  },
);

it('who corrects a comment that got no answer hears that the first one is there', async () => {
  const { services, network } = await world.openApp(ben);
  const field = fields.comment(services, talk());
  await services.bans.refresh();
  field.write('晚按');
  network.fault = 'replies lost';
  await field.send();
  expect(field.read()).toBe('晚按');
  network.repair();
  later();
  field.write('！');
  await field.send();
  await readThatItIsThere('晚按');
  expect(said().map(({ content }) => content)).toEqual(['晚按', '晚按！']);
  await vi.waitFor(() => expect(submissionsOf(services).hasPending).toBe(false));
});

it('a post whose draft is changed because it never arrived is there once, and nobody asks anything', async () => {
  const draft = await publishWithoutAnswer('offline');
  await draft['corrects it']();
  expect([said().map(({ content }) => content), navigator.top]).toEqual([['晚安'], undefined]);
});
