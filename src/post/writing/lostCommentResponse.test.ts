import { Code, ConnectError } from '@connectrpc/connect';
import { describe, expect, it, vi } from 'vitest';
import type { Services } from '@/app/services';
import { submissionsOf } from '@/app/sync/Submissions';
import { uploadImage } from '@/media/upload/uploadImage';
import { PostComments } from '../comments/PostComments';
import { openLoadedPost, POST_ID, self, setUpPostTests } from '../openTestPost';
import { CommentPanelController } from './CommentPanelController';
import { commentSubmission } from './commentSubmission';

vi.mock('@/media/upload/uploadImage', () => ({ uploadImage: vi.fn() }));

setUpPostTests();

/** Longer than the app tries to send a comment. */
const RETRIES_MS = 60_000;

const neverRespond = () => new Promise<never>(() => {});
const throwUnavailable = () => {
  throw new ConnectError('', Code.Unavailable);
};

/** Opens a post whose server publishes each comment. Tests can replace the server's responses. */
async function openUnreliablePost() {
  const published: { commentId: number; content: string }[] = [];
  const server = {
    published,
    respondToPublish: (commentId: number): object | Promise<object> => ({ commentId }),
    respondToList: (): object | Promise<object> => ({ list: published }),
  };
  const opened = await openLoadedPost({
    service: {
      publish({ content, image }) {
        const comment = { commentId: 300 + published.length, author: self, content, image };
        published.unshift(comment);
        return server.respondToPublish(comment.commentId);
      },
      getCommentList: () => server.respondToList(),
    },
  });
  const { respondToPublish, respondToList } = server;
  const repairServer = () => Object.assign(server, { respondToPublish, respondToList });
  return { ...opened, server, repairServer };
}

describe('a comment with an image whose response got lost', () => {
  async function sendWithoutResponse() {
    vi.mocked(uploadImage).mockReset().mockResolvedValueOnce('quon-audit-test/ci/1.jpg');
    const { panel, services, server, repairServer } = await openUnreliablePost();
    panel.draft.input.append('看这朵云');
    panel.draft.attachImage(await services.device.files.add(new Blob(['a picture'])));
    Object.assign(server, { respondToPublish: neverRespond, respondToList: neverRespond });
    const sent = panel.send();
    await vi.advanceTimersByTimeAsync(RETRIES_MS);
    await sent;
    expect(server.published).toHaveLength(1);
    repairServer();
    return { server, services };
  }

  async function openRestoredPanel(services: Services) {
    const panel = new CommentPanelController(services, new PostComments(services, POST_ID));
    panel.ready();
    await vi.waitFor(() => expect(panel.draft.image).toBeDefined());
    return panel;
  }

  it('is neither published nor uploaded again when the user sends the restored draft', async () => {
    const { server, services } = await sendWithoutResponse();
    const panel = await openRestoredPanel(services);
    await panel.send();
    expect(panel.draft.isEmpty).toBe(true);
    expect(server.published).toHaveLength(1);
    expect(uploadImage).toHaveBeenCalledOnce();
  });

  it('is not published again when the user sends the draft after the app has found the comment', async () => {
    const { server, services } = await sendWithoutResponse();
    const panel = await openRestoredPanel(services);
    const checked = submissionsOf(services).resume([commentSubmission]);
    await vi.advanceTimersByTimeAsync(100);
    await checked;
    await panel.send();
    expect(panel.draft.isEmpty).toBe(true);
    expect(server.published).toHaveLength(1);
  });
});

describe('a comment whose response got lost', () => {
  it('appears once in the list if the app finds it there', async () => {
    const { server, commentIds, commentCount, sendComment } = await openUnreliablePost();
    const countBefore = commentCount();
    server.respondToPublish = neverRespond;
    const sent = sendComment('早');
    await vi.advanceTimersByTimeAsync(RETRIES_MS);
    await sent;
    expect(commentIds()).toEqual([300]);
    expect(commentCount()).toBe(countBefore + 1);
  });

  it('does not replace the text that the user has typed in the meantime', async () => {
    const { server, panel, sendComment } = await openUnreliablePost();
    server.respondToPublish = neverRespond;
    const sent = sendComment('早');
    await vi.waitFor(() => expect(server.published).toHaveLength(1));
    panel.draft.input.append('还有');
    await vi.advanceTimersByTimeAsync(RETRIES_MS);
    await sent;
    expect(panel.draft.input.text).toBe('还有');
    expect(panel.isOpen).toBe(true);
  });

  it('appears beside the corrected version that the user sends later', async () => {
    const { server, repairServer, panel, list, comments, sendComment } = await openUnreliablePost();
    Object.assign(server, { respondToPublish: throwUnavailable, respondToList: throwUnavailable });
    const sent = sendComment('早按');
    await vi.advanceTimersByTimeAsync(RETRIES_MS);
    await sent;
    repairServer();
    panel.draft.input.reset('早安');
    await panel.send();
    const contents = () => list.items.map((thread) => comments.comment(thread).content);
    await vi.waitFor(() => expect(contents()).toEqual(['早安', '早按']));
  });
});
