import type { MessageInitShape } from '@bufbuild/protobuf';
import { createClient } from '@connectrpc/connect';
import type { Locator } from 'playwright-core';
import { expect, inject } from 'vitest';
import {
  Comment,
  Post,
  type PostPublicInfo,
  type PostReplyPerm,
  PostVisible,
  type PublishPostReqSchema,
} from '@/api/schema/gen/feed/v1/feed_pb';
import { control, gateway, newUser } from './backEnd';
import { login } from './signIn';

/** Somebody's new post, approved, with its author's way to the back end. Before it he has posted so many photos. */
export async function newPost(content: string, photos = 0) {
  const author = await newUser();
  const options = { headers: { Authorization: `Bearer ${author.token}` } };
  const posts = createClient(Post, gateway());
  const publish = async (post: MessageInitShape<typeof PublishPostReqSchema>) => {
    const { postId } = await posts.publish(post, options);
    await control('review', { kind: 'post', id: postId });
    return postId;
  };
  const photo = { url: 'seed/photos/dahlia.jpg', width: 900, height: 900 };
  for (let left = photos; left > 0; left -= left % 9 || 9)
    await publish({ content: `${left}`, images: Array(left % 9 || 9).fill(photo) });
  const postId = await publish({ content });
  return {
    author,
    postId,
    hide: () => posts.modifyVisible({ postId, visible: PostVisible.PRIVATE }, options),
    limitComments: (replyPerm: PostReplyPerm) => posts.modifyReplyPerm({ postId, replyPerm }, options),
    comments: async () =>
      (await createClient(Comment, gateway()).getCommentList({ postId, size: 20 }, options)).list,
  };
}

/** A post's tile or card in a feed, which draws only what is near: others write meanwhile, and its reader scrolls down to it. */
export async function findInFeed(feed: Locator, testId: string): Promise<Locator> {
  const post = feed.getByTestId(testId);
  await feed.getByRole('article').first().waitFor();
  const look = async () => {
    if ((await post.count()) > 0) return true;
    await feed.evaluate((view) => view.scrollBy(0, view.clientHeight / 2));
    return false;
  };
  await expect.poll(look, { message: testId }).toBe(true);
  await post.scrollIntoViewIfNeeded();
  return post;
}

/** What an account has published, the latest first. */
export async function ownPosts(account: Parameters<typeof login>[1]) {
  const { token } = await login(inject('gatewayAddress'), account);
  const headers = { Authorization: `Bearer ${token}` };
  const { list } = await createClient(Post, gateway()).getListBySelf({ last: 0, size: 20 }, { headers });
  return {
    withText: (content: string) => list.find((post) => post.content === content)!,
    count: (content: string) => list.filter((post) => post.content === content).length,
    approve: (id: number) => control('review', { kind: 'post', id }),
  };
}

/** A post of the seed data with at least so many photos. */
export const postWithPhotos = (least: number) => findPost(({ images }) => images.length >= least);

/** One with a video and something said about it. */
export const postWithVideo = () =>
  findPost(({ video, commentCount }) => Boolean(video?.videoUrl) && commentCount > 0);

async function findPost(isWanted: (post: PostPublicInfo) => boolean) {
  const { token } = await newUser();
  const options = { headers: { Authorization: `Bearer ${token}` } };
  const posts = createClient(Post, gateway());
  for (let last = 0; ; ) {
    const page = await posts.getListByPublic({ last, size: 20 }, options);
    const found = page.list.find((post) => post.sourceId === post.postId && isWanted(post));
    if (found) return found;
    if (!page.last) throw new Error('The seed data has no such post');
    last = page.last;
  }
}
