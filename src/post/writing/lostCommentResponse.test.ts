/*
 * Checks that a comment is neither lost nor published twice when the server's answer doesn't
 * arrive. `loseResponses` lets the fake server do its work but withholds the answers, so the
 * server and the app disagree until a search, a retry or a later check settles it. Two further
 * tests cover neighbouring risks: a change of user during the upload, and an image carried over to
 * the next comment.
 */
import { Code, ConnectError } from '@connectrpc/connect';
import { describe, expect, it, vi } from 'vitest';
import type { Services } from '@/app/services';
import { SessionScope } from '@/app/session/SessionScope';
import { submissionsOf } from '@/app/sync/Submissions';
import { uploadImage } from '@/media/upload/uploadImage';
import { FakeCommentServer, loseResponses } from '../FakeCommentServer';
import { openLoadedPost, POST_ID, setUpPostTests } from '../openTestPost';
import { PostDetailController } from '../page/PostDetailController';
import { commentSubmission } from './commentSubmission';

// Without a prepared result, the mock resolves to nothing, so each test names the uploaded images
// it expects.
vi.mock('@/media/upload/uploadImage', () => ({ uploadImage: vi.fn() }));

setUpPostTests();

/** Waits until the app has found the unanswered comment on the server, or has stopped trying. */
async function waitForRetries(sending: Promise<void>): Promise<void> {
  // The retries wait for fake timers. Awaiting `sending` first would hang, because nothing would
  // move the clock.
  await vi.advanceTimersByTimeAsync(60_000);
  await sending;
}

const createImage = ({ device }: Services) => device.files.add(new Blob(['a picture']));

describe('after a lost response from the server, a comment with an image', () => {
  /**
   * The server publishes a comment, but then the app can't reach the server anymore, so it gives the draft back
   * to the user. Later, the connection works again, and the user reopens the post.
   */
  async function reopenWithRestoredDraft() {
    // The reset also clears the recorded calls, so that a test can count the uploads of its own
    // comment.
    vi.mocked(uploadImage).mockReset().mockResolvedValueOnce('cloud.jpg');
    const { server, panel, services, lifecycle } = await openLoadedPost();
    // The list must fail too. Otherwise the search would find the published comment, and the draft
    // wouldn't be given back.
    const repairConnection = loseResponses(server.publish, server.getCommentList);
    panel.draft.attachImage(await createImage(services));
    panel.draft.input.append('看这朵云');
    await waitForRetries(panel.send());
    expect(server.comments).toMatchObject([{ content: '看这朵云', image: 'cloud.jpg' }]);
    lifecycle.end();
    repairConnection();
    // A new controller has to read the draft from storage, as on a real second visit. Reading
    // takes time, hence the wait for the image.
    const { panel: reopenedPanel } = new PostDetailController(services, { postId: POST_ID });
    reopenedPanel.ready();
    await vi.waitFor(() => expect(reopenedPanel.draft.image).toBeDefined());
    return { server, services, panel: reopenedPanel };
  }

  it('isn’t published twice when the user sends the restored draft', async () => {
    const { server, panel } = await reopenWithRestoredDraft();
    await panel.send();
    expect(panel.draft.isEmpty).toBe(true);
    expect(server.comments).toHaveLength(1);
    // The restored draft must still know its uploaded image. A second upload could give it another
    // name, and the search compares images.
    expect(uploadImage).toHaveBeenCalledOnce();
  });

  it('is published with the new image if the user replaces the image of the restored draft', async () => {
    const { server, services, panel } = await reopenWithRestoredDraft();
    vi.mocked(uploadImage).mockResolvedValueOnce('sunset.jpg');
    panel.draft.attachImage(await createImage(services));
    await panel.send();
    // The newest comment comes first. A different image makes this a different comment, so both
    // remain.
    expect(server.comments).toMatchObject([{ image: 'sunset.jpg' }, { image: 'cloud.jpg' }]);
  });

  it('isn’t published again once the app has found the comment on the server', async () => {
    const { server, services, panel } = await reopenWithRestoredDraft();
    // The app checks its unanswered comments when it starts.
    void submissionsOf(services).resume([commentSubmission]);
    // The check finds the comment, and `onSuccess` removes the untouched draft. The panel is then
    // empty, so the next `send` has nothing to publish.
    await vi.waitFor(() => expect(panel.draft.isEmpty).toBe(true));
    await panel.send();
    expect(server.comments).toHaveLength(1);
  });
});

it('a comment isn’t published in the name of another user who logs in while its image is uploaded', async () => {
  const { server, panel, services } = await openLoadedPost();
  const { currentUser } = services;
  vi.mocked(uploadImage).mockImplementationOnce(async () => {
    // Read before the session is replaced, because afterwards `currentUser` would give the signal
    // of the new session, which isn't aborted.
    const { requestSignal } = currentUser;
    // The new session of the other user replaces this one, and aborts its requests.
    currentUser.session.abort();
    currentUser.session = new SessionScope();
    // Fails the way an aborted upload would. The new session could still send requests, so the
    // empty server list shows that the comment stopped here.
    throw requestSignal.reason;
  });
  panel.draft.attachImage(await createImage(services));
  panel.draft.input.append('看这朵云');
  await panel.send();
  expect(server.comments).toEqual([]);
  expect(panel.draft.input.text).toBe('看这朵云');
});

it('a comment doesn’t contain the image of the previous comment', async () => {
  const { server, panel, services, sendComment } = await openLoadedPost();
  vi.mocked(uploadImage).mockResolvedValueOnce('cloud.jpg');
  panel.draft.attachImage(await createImage(services));
  await sendComment('看这朵云');
  await sendComment('早');
  expect(server.comments).toMatchObject([
    { content: '早', image: '' },
    { content: '看这朵云', image: 'cloud.jpg' },
  ]);
});

describe('after a lost response from the server, a reply', () => {
  it('isn’t published twice', async () => {
    const server = new FakeCommentServer();
    const question = server.addComment('去哪儿？');
    const { sendComment, visibleTexts } = await openLoadedPost({ server });
    // Only the answer to publishing is lost. The list still works, so the search can find the
    // reply during the same `send`.
    loseResponses(server.publish);
    await waitForRetries(sendComment('海边', question));
    // Each inner array is a thread: the comment first, then its replies.
    expect(visibleTexts()).toEqual([['去哪儿？', '海边']]);
    expect(question.replies).toHaveLength(1);
  });

  it('is searched for only until the answered comment is found', async () => {
    const server = new FakeCommentServer();
    // The older comments fill several pages. The question is on the first one.
    server.addComments(50);
    // Added last, so it is the newest comment and stands at the top of the first page.
    const question = server.addComment('去哪儿？');
    const { sendComment } = await openLoadedPost({ server });
    // Forgets the requests made while the post was opened, so that only those of the search are
    // counted.
    server.getCommentList.mockClear();
    // The request itself gets lost, so that the search can't find the reply.
    server.publish.mockImplementationOnce(() => {
      throw new ConnectError('', Code.Unavailable);
    });
    await sendComment('海边', question);
    expect(question.replies).toMatchObject([{ content: '海边' }]);
    // A request with `last` 0 asks for the first page. The search must end at the question's
    // thread, because a reply to it can't be anywhere else.
    const requestsForLaterPages = server.getCommentList.mock.calls.filter(([{ last }]) => last !== 0);
    expect(requestsForLaterPages).toEqual([]);
  });
});

describe('after a lost response from the server, a comment', () => {
  it('appears exactly once in the list', async () => {
    const { server, commentCount, sendComment, visibleTexts } = await openLoadedPost();
    loseResponses(server.publish);
    await waitForRetries(sendComment('早'));
    expect(visibleTexts()).toEqual([['早']]);
    expect(commentCount()).toBe(1);
  });

  it('leaves the text field unchanged if the user is already typing the next comment', async () => {
    const { server, panel, sendComment } = await openLoadedPost();
    loseResponses(server.publish);
    const sending = sendComment('早');
    // The server has the comment, but the app doesn't know yet. Text typed from here on belongs to
    // the next comment.
    await vi.waitFor(() => expect(server.comments).toHaveLength(1));
    panel.draft.input.append('还有');
    await waitForRetries(sending);
    expect(panel.draft.input.text).toBe('还有');
    // `submitComment` hides the panel only if the draft is empty, and here it already contains
    // "还有".
    expect(panel.isOpen).toBe(true);
  });

  it('stays in the list, below the corrected version that the user sends afterwards', async () => {
    const { server, panel, sendComment, visibleTexts } = await openLoadedPost();
    // With both requests failing, the app can't confirm "早按", so its text returns to the field and
    // the submission stays pending.
    const repairConnection = loseResponses(server.publish, server.getCommentList);
    await waitForRetries(sendComment('早按'));
    repairConnection();
    panel.draft.input.reset('早安');
    await panel.send();
    // The app adds "早安" itself. "早按" appears only after the list is fetched again, which happens
    // because a submission is still pending, hence the wait.
    await vi.waitFor(() => expect(visibleTexts()).toEqual([['早安'], ['早按']]));
  });
});
