import { Code, ConnectError } from '@connectrpc/connect';
import { describe, expect, it, vi } from 'vitest';
import type { Services } from '@/app/services';
import { SessionScope } from '@/app/session/SessionScope';
import { submissionsOf } from '@/app/sync/Submissions';
import { uploadImage } from '@/media/upload/uploadImage';
import { PostComments } from '../comments/PostComments';
import {
  commentService,
  NEW_COMMENT_ID,
  openLoadedPost,
  POST_ID,
  self,
  setUpPostTests,
} from '../openTestPost';
import { CommentPanelController } from './CommentPanelController';
import { commentSubmission } from './commentSubmission';

vi.mock('@/media/upload/uploadImage', () => ({ uploadImage: vi.fn() }));

setUpPostTests();

/** After this time, the app has stopped trying to send a comment. */
const RETRIES_MS = 60_000;

type Method = 'publish' | 'getCommentList';

/** A server that publishes comments even while the app doesn't receive its responses. */
class UnreliableServer {
  readonly published: { commentId: number; content: string }[] = [];
  private readonly unansweredMethods = new Set<Method>();

  loseResponses(...methods: Method[]): void {
    for (const method of methods) this.unansweredMethods.add(method);
  }

  recover(): void {
    this.unansweredMethods.clear();
  }

  publish({ content, image }: { content: string; image: string }) {
    const comment = { commentId: 300 + this.published.length, author: self, content, image };
    this.published.unshift(comment);
    return this.respond('publish', { commentId: comment.commentId });
  }

  getCommentList() {
    return this.respond('getCommentList', { list: this.published });
  }

  private respond<Reply>(method: Method, reply: Reply): Reply | Promise<Reply> {
    return this.unansweredMethods.has(method) ? new Promise(() => {}) : reply;
  }
}

async function openUnreliablePost() {
  const server = new UnreliableServer();
  const opened = await openLoadedPost({
    service: {
      publish: (request) => server.publish(request),
      getCommentList: () => server.getCommentList(),
    },
  });
  return { ...opened, server };
}

describe('after a lost response from the server, a comment with an image', () => {
  async function sendWithoutResponse() {
    vi.mocked(uploadImage).mockReset().mockResolvedValueOnce('quon-audit-test/ci/1.jpg');
    const { panel, services, server } = await openUnreliablePost();
    panel.draft.input.append('看这朵云');
    panel.draft.attachImage(await services.device.files.add(new Blob(['a picture'])));
    server.loseResponses('publish', 'getCommentList');
    const sent = panel.send();
    await vi.advanceTimersByTimeAsync(RETRIES_MS);
    await sent;
    expect(server.published).toHaveLength(1);
    server.recover();
    return { server, services };
  }

  async function openRestoredPanel(services: Services) {
    const panel = new CommentPanelController(services, new PostComments(services, POST_ID));
    panel.ready();
    await vi.waitFor(() => expect(panel.draft.image).toBeDefined());
    return panel;
  }

  it('isn’t published twice when the user sends the restored draft', async () => {
    const { server, services } = await sendWithoutResponse();
    const panel = await openRestoredPanel(services);
    await panel.send();
    expect(panel.draft.isEmpty).toBe(true);
    expect(server.published).toHaveLength(1);
    expect(uploadImage).toHaveBeenCalledOnce();
  });

  it('is published with the new image if the user replaces the image of the restored draft', async () => {
    const { server, services } = await sendWithoutResponse();
    const panel = await openRestoredPanel(services);
    vi.mocked(uploadImage).mockResolvedValueOnce('quon-audit-test/ci/2.jpg');
    panel.draft.attachImage(await services.device.files.add(new Blob(['another picture'])));
    await panel.send();
    expect(server.published[0]).toMatchObject({ image: 'quon-audit-test/ci/2.jpg' });
  });

  it('isn’t published again once the app has found the comment on the server', async () => {
    const { server, services } = await sendWithoutResponse();
    const panel = await openRestoredPanel(services);
    const checked = submissionsOf(services).resume([commentSubmission]);
    await vi.advanceTimersByTimeAsync(100);
    await checked;
    expect(panel.draft.isEmpty).toBe(true);
    await panel.send();
    expect(panel.draft.isEmpty).toBe(true);
    expect(server.published).toHaveLength(1);
  });
});

it('a comment isn’t published in the name of another user who logs in while its image is uploaded', async () => {
  const { panel, services, server } = await openUnreliablePost();
  const { currentUser } = services;
  panel.draft.input.append('看这朵云');
  panel.draft.attachImage(await services.device.files.add(new Blob(['a picture'])));
  vi.mocked(uploadImage).mockImplementationOnce(async () => {
    const { requestSignal } = currentUser;
    currentUser.session.abort();
    currentUser.session = new SessionScope();
    throw requestSignal.reason;
  });
  await panel.send();
  expect(server.published).toEqual([]);
  expect(panel.draft.input.text).toBe('看这朵云');
});

it('a comment doesn’t contain the image of the previous comment', async () => {
  vi.mocked(uploadImage).mockResolvedValueOnce('quon-audit-test/ci/1.jpg');
  const { panel, services, server, sendComment } = await openUnreliablePost();
  panel.draft.attachImage(await services.device.files.add(new Blob(['a picture'])));
  await sendComment('看这朵云');
  await sendComment('早');
  expect(server.published).toMatchObject([{ image: '' }, { image: 'quon-audit-test/ci/1.jpg' }]);
});

it('a reply isn’t published twice after a lost response from the server', async () => {
  const replies: object[] = [];
  const publish = vi.fn(({ replyId, content }: { replyId: number; content: string }) => {
    replies.push({ subCommentId: NEW_COMMENT_ID, replyId, content, user: self });
    throw new ConnectError('', Code.Unavailable);
  });
  const { commentAt, repliesToFirst, sendComment } = await openLoadedPost({
    service: {
      publish,
      getCommentList: () => ({ list: [{ commentId: 145, subCount: replies.length }] }),
      getCommentSubList: () => ({ list: replies }),
    },
  });
  await sendComment('早', commentAt(0));
  expect(repliesToFirst()).toMatchObject([{ id: NEW_COMMENT_ID, content: '早' }]);
  expect(publish).toHaveBeenCalledOnce();
});

it('after a lost response to a reply, the app doesn’t search all comments for the reply', async () => {
  const getCommentList = vi.fn(commentService.getCommentList!);
  const publish = vi.fn<() => { commentId: number }>().mockReturnValue({ commentId: NEW_COMMENT_ID });
  const { commentAt, repliesToFirst, sendComment } = await openLoadedPost({
    service: { getCommentList, publish },
  });
  publish.mockImplementationOnce(() => {
    throw new ConnectError('', Code.Unavailable);
  });
  getCommentList.mockClear();
  await sendComment('早', commentAt(0));
  expect(repliesToFirst()[0]?.id).toBe(NEW_COMMENT_ID);
  // The answered comment is on the first page.
  expect(getCommentList.mock.calls.filter(([{ last }]) => last !== 0)).toEqual([]);
});

describe('after a lost response from the server, a comment', () => {
  it('appears exactly once in the list', async () => {
    const { server, commentIds, commentCount, sendComment } = await openUnreliablePost();
    const countBefore = commentCount();
    server.loseResponses('publish');
    const sent = sendComment('早');
    await vi.advanceTimersByTimeAsync(RETRIES_MS);
    await sent;
    expect(commentIds()).toEqual([300]);
    expect(commentCount()).toBe(countBefore + 1);
  });

  it('leaves the text field unchanged if the user is already typing the next comment', async () => {
    const { server, panel, sendComment } = await openUnreliablePost();
    server.loseResponses('publish');
    const sent = sendComment('早');
    await vi.waitFor(() => expect(server.published).toHaveLength(1));
    panel.draft.input.append('还有');
    await vi.advanceTimersByTimeAsync(RETRIES_MS);
    await sent;
    expect(panel.draft.input.text).toBe('还有');
    expect(panel.isOpen).toBe(true);
  });

  it('stays in the list, below the corrected version that the user sends afterwards', async () => {
    const { server, panel, list, sendComment } = await openUnreliablePost();
    server.loseResponses('publish', 'getCommentList');
    const sent = sendComment('早按');
    await vi.advanceTimersByTimeAsync(RETRIES_MS);
    await sent;
    server.recover();
    panel.draft.input.reset('早安');
    await panel.send();
    const contents = () => list.items.map((thread) => thread.comment.content);
    await vi.waitFor(() => expect(contents()).toEqual(['早安', '早按']));
  });
});
