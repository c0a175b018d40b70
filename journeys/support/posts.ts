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

const MAX_PHOTOS_PER_POST = 9;

/**
 * Creates a user and publishes a post in their name. `earlierPhotos` is the number of photos in the user's
 * earlier posts.
 */
export async function newPost(content: string, earlierPhotos = 0) {
  const author = await newUser();
  const options = { headers: { Authorization: `Bearer ${author.token}` } };
  const posts = createClient(Post, gateway());
  const publish = async (post: MessageInitShape<typeof PublishPostReqSchema>) => {
    const { postId } = await posts.publish(post, options);
    await control('review', { kind: 'post', id: postId });
    return postId;
  };
  const photo = { url: 'seed/photos/dahlia.jpg', width: 900, height: 900 };
  for (let remaining = earlierPhotos; remaining > 0; remaining -= MAX_PHOTOS_PER_POST) {
    const images = Array(Math.min(remaining, MAX_PHOTOS_PER_POST)).fill(photo);
    await publish({ content: `${remaining}`, images });
  }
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

/**
 * Scrolls down until the feed shows a post, and returns the post's tile or card. The post may be far down,
 * because other tests also publish posts, and the feed renders only the posts near its viewport.
 */
export async function scrollToPost(feed: Locator, testId: string): Promise<Locator> {
  const post = feed.getByTestId(testId);
  await feed.getByRole('article').first().waitFor();
  const findOrScroll = async () => {
    if ((await post.count()) > 0) return true;
    await feed.evaluate((view) => view.scrollBy(0, view.clientHeight / 2));
    return false;
  };
  await expect.poll(findOrScroll, { message: testId }).toBe(true);
  await post.scrollIntoViewIfNeeded();
  return post;
}

/** Fetches the newest posts of a user, including those that aren't approved yet. */
export async function fetchOwnPosts(account: Parameters<typeof login>[1]) {
  const { token } = await login(inject('gatewayAddress'), account);
  const headers = { Authorization: `Bearer ${token}` };
  const { list } = await createClient(Post, gateway()).getListBySelf({ last: 0, size: 20 }, { headers });
  return {
    withText: (content: string) => list.find((post) => post.content === content)!,
    count: (content: string) => list.filter((post) => post.content === content).length,
    approve: (id: number) => control('review', { kind: 'post', id }),
  };
}

/** Finds a post in the seed data that has at least this many photos. */
export const findPostWithPhotos = (minimum: number) => findPost(({ images }) => images.length >= minimum);

/** Finds a post in the seed data that has a video and at least one comment. */
export const findPostWithVideo = () =>
  findPost(({ video, commentCount }) => Boolean(video?.videoUrl) && commentCount > 0);

/** Searches the whole public feed. Skips reposts, whose `sourceId` is the id of the original post. */
async function findPost(isWanted: (post: PostPublicInfo) => boolean) {
  const { token } = await newUser();
  const options = { headers: { Authorization: `Bearer ${token}` } };
  const posts = createClient(Post, gateway());
  for (let last = 0; ; ) {
    const page = await posts.getListByPublic({ last, size: 20 }, options);
    const found = page.list.find((post) => post.sourceId === post.postId && isWanted(post));
    if (found) return found;
    if (!page.last) throw new Error('The seed data contains no matching post');
    last = page.last;
  }
}
