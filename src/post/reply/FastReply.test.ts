import { describe, expect, it, vi } from 'vitest';
import { navigator } from '@/app/navigation/Navigator';
import {
  COMMENT_COUNT,
  commentInfos,
  NEW_COMMENT_ID,
  NEWEST_COMMENT_ID,
  openLoadedPost,
  POST_ID,
  self,
  setUpPostTests,
} from '../openTestPost';
import { FastReply } from './FastReply';

setUpPostTests();

describe('a quick reply from the list of notices', () => {
  it('appears on the post’s page if the page is still open', async () => {
    const replies: object[] = [];
    const { page, services, repliesToFirst } = await openLoadedPost({
      service: {
        getCommentList: () => ({
          list: [{ ...commentInfos[0], subCount: replies.length, subList: replies }],
        }),
        publish({ content }) {
          replies.push({ subCommentId: NEW_COMMENT_ID, content, user: self });
          return { commentId: NEW_COMMENT_ID };
        },
      },
    });
    void navigator.openLayer({ kind: 'page', view: () => null, props: { postId: POST_ID } });
    navigator.top!.controller('', () => page);
    const reply = new FastReply(services, POST_ID, NEWEST_COMMENT_ID, () => {});
    reply.write('七点出发');
    await reply.send();
    await vi.waitFor(() => expect(repliesToFirst()).toMatchObject([{ content: '七点出发' }]));
  });

  it.each([
    ['discarded when the user leaves the page', { hasExpired: false, storedText: undefined }],
    ['kept if the session expires while the user is writing', { hasExpired: true, storedText: '七点出发' }],
  ])('is %s', async (_, { hasExpired, storedText }) => {
    const { services } = await openLoadedPost();
    const { currentUser, store } = services;
    const key = currentUser.unsentKey('reply_text', POST_ID, NEWEST_COMMENT_ID);
    const reply = new FastReply(services, POST_ID, NEWEST_COMMENT_ID, () => {});
    const disposers = reply.ready();
    reply.write('七点出发');
    if (hasExpired) await currentUser.logout({ message: '登录已过期' });
    for (const dispose of disposers) dispose();
    expect(store.readJson<{ text?: string }>(key, {}).text).toBe(storedText);
  });

  it('increases the post’s comment count in the feeds', async () => {
    const { services, commentCount } = await openLoadedPost();
    const reply = new FastReply(services, POST_ID, NEWEST_COMMENT_ID, () => {});
    reply.write('七点出发');
    await reply.send();
    expect(commentCount()).toBe(COMMENT_COUNT + 1);
  });
});
