/*
 * Sends comments through a test app whose network handlers are defined in each test, and checks
 * that a silent, repeated or rejected request leads neither to duplicates nor to lost text. The
 * first two tests write and send through a `CommentPanelController`, the last one uses a
 * `CommentDraft` without a panel. Successive controllers share a draft only through the store in
 * `services`.
 */
import { create } from '@bufbuild/protobuf';
import { Code, ConnectError } from '@connectrpc/connect';
import { expect, it, vi } from 'vitest';
import { Comment, PostPublicInfoSchema } from '@/api/schema/gen/feed/v1/feed_pb';
import { User } from '@/api/schema/gen/user/v1/user_pb';
import { submissionsOf } from '@/app/sync/Submissions';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { uploadImage } from '@/media/upload/uploadImage';
import { startTestApp } from '@/start/startTestApp';
import { PostComments } from '../comments/PostComments';
import { CommentDraft } from './CommentDraft';
import { CommentPanelController } from './CommentPanelController';
import { commentSubmission } from './commentSubmission';

// Vitest moves this call above the imports, so `CommentDraft` gets the mock as well.
vi.mock('@/media/upload/uploadImage', () => ({ uploadImage: vi.fn() }));

it.each([
  ['the user sends it again because the server did not answer', false],
  ['the app finds out that it arrived before the user sends it again', true],
])('publishes a comment with an image only once when %s', async (_, isFound) => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  let uploads = 0;
  // The counter gives every upload a different path. A second upload would end in `2.jpg`, and the
  // comment published with `1.jpg` could no longer be recognized by its image.
  vi.mocked(uploadImage).mockImplementation(async () => `quon-audit-test/ci/${++uploads}.jpg`);
  const there: object[] = [];
  let isSilent = true;
  const silence = () => new Promise<object>(() => {});
  const { services } = await startTestApp({
    preferences: { token: crypto.randomUUID() },
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
    backEnd: (router) => {
      router.service(User, { getBanInfoList: () => ({}) });
      router.service(Comment, {
        publish({ content, image }) {
          // The comment is kept before the silence begins, so it has arrived although the app
          // hears nothing. The first one gets the id 300, and a wrongly repeated one would get
          // 301.
          there.push({ commentId: 300 + there.length, author: { userId: 7 }, content, image });
          return isSilent ? silence() : { commentId: 301 };
        },
        // The list is silent as well at first, so the app can't discover the arrived comment too
        // early.
        getCommentList: () => (isSilent ? silence() : { list: there }),
      });
    },
  });
  // Plays a new visit to the page: a fresh controller and comment list on the same `services`. The
  // short wait lets the stored draft load.
  const visit = async () => {
    const panel = new CommentPanelController(services, new PostComments(services, 10));
    panel.ready();
    await vi.advanceTimersByTimeAsync(20);
    return panel;
  };
  const panel = await visit();
  panel.draft.input.append('看这朵云');
  panel.draft.attachImage(await services.device.files.add(new Blob(['a picture'])));
  const sent = panel.send();
  // `send` can't be awaited right away, because its timeouts run on the fake clock. After this
  // minute it has given up and restored the draft.
  await vi.advanceTimersByTimeAsync(60_000);
  await sent;
  expect([there.length, panel.draft.isEmpty]).toEqual([1, false]);

  isSilent = false;
  const again = await visit();
  expect(again.draft.image).toBeDefined();
  if (isFound) {
    const looking = submissionsOf(services).resume([commentSubmission]);
    await vi.advanceTimersByTimeAsync(100);
    await looking;
  }
  await again.send();
  // One comment, an empty draft and one upload: the path stored as `uploaded` spares the image a
  // second upload.
  expect([there.length, again.draft.isEmpty, uploads]).toEqual([1, true, 1]);
  vi.useRealTimers();
});

it('shows one comment when the user sends the same text twice and the server keeps only one', async () => {
  const { services } = await startTestApp({
    preferences: { token: crypto.randomUUID() },
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
    backEnd: (router) => {
      router.service(User, { getBanInfoList: () => ({}) });
      router.service(Comment, {
        publish: () => ({ commentId: 300 }),
        getCommentList: () => ({}),
      });
    },
  });
  const posts = postStoreOf(services);
  await posts.load(Promise.resolve({ list: [create(PostPublicInfoSchema, { postId: 10 })] }));
  const comments = new PostComments(services, 10);
  const panel = new CommentPanelController(services, comments);
  panel.ready();
  // Both requests are answered with the id 300, so the second one must add neither a list item nor
  // a count.
  for (const text of ['哈哈', '哈哈']) {
    panel.draft.input.append(text);
    await panel.send();
  }
  expect(comments.list.items.map(({ id }) => id)).toEqual([300]);
  expect(posts.post(10)!.commentCount).toBe(1);
});

it('turns a draft into a comment on the post if the comment that it replies to was deleted', async () => {
  const { services } = await startTestApp({
    preferences: { token: crypto.randomUUID() },
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
    backEnd: (router) =>
      router.service(Comment, {
        publish() {
          throw new ConnectError('评论已删除', Code.NotFound);
        },
      }),
  });
  // The draft is later read back under this same key, which is where a failed submission restores
  // it.
  const key = services.currentUser.unsentKey('comment_draft', 10);
  const draft = new CommentDraft(services, key);
  draft.input.append('同意');
  draft.setReplyTo({ id: 300 });
  // The user has left the page: no open input corrects the restored draft.
  expect(await draft.send({ postId: 10, replyId: 300, content: '同意' })).toBeUndefined();
  expect(services.store.readJson(key, {})).toEqual({ text: '同意', mentions: {} });
});
