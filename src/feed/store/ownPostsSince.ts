import { FeedPost } from '@/api/client/feed';
import type { PostPublicInfo } from '@/api/schema/gen/feed/v1/feed_pb';
import { canBeAfter } from '@/app/serverTimeLabels';
import { requireReply } from '@/app/sync/requireReply';

/** The number of the user's latest posts that are searched. */
const SEARCHED_POSTS = 20;

/**
 * Returns the posts that the user has published or forwarded since the given time. If the server's answer to
 * a new post got lost, the app looks for the post among them. Throws an error if the server can't be reached.
 */
export async function ownPostsSince(since: number): Promise<PostPublicInfo[]> {
  const { list } = requireReply(await FeedPost.getListBySelf(SEARCHED_POSTS, 0, { unanswered: 'throw' }));
  return list.filter(({ releaseTime }) => canBeAfter(releaseTime, since));
}
