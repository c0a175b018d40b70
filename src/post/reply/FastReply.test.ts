/*
 * Drives `FastReply` without rendering its page, against a fake comment server and a post that is
 * already loaded. The tests cover what sending changes elsewhere, namely the open post page and
 * the comment count, and what remains of the stored text when the user leaves without sending.
 */
import { describe, expect, it, vi } from 'vitest';
import { navigator } from '@/app/navigation/Navigator';
import { FakeCommentServer } from '../FakeCommentServer';
import { openLoadedPost, POST_ID, setUpPostTests } from '../openTestPost';
import { FastReply } from './FastReply';

setUpPostTests();

/** Opens a post with the question to which the user replies from the list of notices. */
async function openQuestion() {
  const server = new FakeCommentServer();
  // Added before the post is opened, so the post loads with this one comment and starts with a
  // count of 1.
  const question = server.addComment('几点出发？');
  const opened = await openLoadedPost({ server });
  const reply = new FastReply(opened.services, POST_ID, question.id, () => {});
  return { ...opened, question, reply };
}

describe('a quick reply from the list of notices', () => {
  it('appears on the post’s page if the page is still open', async () => {
    const { page, reply, visibleTexts } = await openQuestion();
    void navigator.openLayer({
      kind: 'page',
      name: '/community_post_image',
      view: () => null,
      props: { postId: POST_ID },
    });
    // The layer's view renders nothing, so the loaded page is attached by hand as the controller
    // of that layer.
    navigator.top!.controller('', () => page);
    reply.write('七点出发');
    await reply.send();
    // `send` starts the page refresh without awaiting it, so the new comment may appear only after
    // `send` has resolved.
    await vi.waitFor(() => expect(visibleTexts()).toEqual([['几点出发？', '七点出发']]));
  });

  it.each([
    ['discarded when the user confirms leaving the page', { hasExpired: false, storedText: undefined }],
    ['kept if the session expires while the user is writing', { hasExpired: true, storedText: '七点出发' }],
  ])('is %s', async (_, { hasExpired, storedText }) => {
    const { services, question, reply } = await openQuestion();
    const { currentUser, store } = services;
    // Must match the key that the `FastReply` constructor builds from the same post and comment
    // ids.
    const key = currentUser.unsentKey('reply_text', POST_ID, question.id);
    const disposers = reply.ready();
    reply.write('七点出发');
    if (hasExpired) await currentUser.logout({ message: '登录已过期' });
    else reply.discard();
    // Disposed last, as when a page closes, so the check sees what is left in the store
    // afterwards.
    for (const dispose of disposers) dispose();
    expect(store.readJson<{ text?: string }>(key, {}).text).toBe(storedText);
  });

  it('increases the post’s comment count in the feeds', async () => {
    const { reply, commentCount } = await openQuestion();
    expect(commentCount()).toBe(1);
    reply.write('七点出发');
    await reply.send();
    expect(commentCount()).toBe(2);
  });
});
