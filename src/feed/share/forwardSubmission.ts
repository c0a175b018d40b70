import { FeedPost } from '@/api/client/feed';
import { canBeAfter } from '@/app/serverTimeLabels';
import { requireReply } from '@/app/sync/requireReply';
import type { SubmissionKind } from '@/app/sync/SubmissionKind';
import { serverNow } from '@/device/serverClock';
import { postStoreOf } from '../store/postStoreOf';

/**
 * If the server's response gets lost, the app looks for the forwarded post among this many of the user's
 * latest posts.
 */
const SEARCHED_POSTS = 20;

/**
 * Forwards a post to the user's own profile. Takes the id of the original post and returns the id of the
 * forwarded post.
 */
export const forwardSubmission: SubmissionKind<number, number> = {
  name: 'forward',
  send: async (_, sourceId) => (await FeedPost.forward(sourceId))?.postId,
  async findExisting(_, sourceId, since) {
    const { list } = requireReply(await FeedPost.getListBySelf(SEARCHED_POSTS, 0, { unanswered: 'throw' }));
    const forward = list.find(
      (post) => post.forwardUser && post.sourceId === sourceId && canBeAfter(post.releaseTime, since),
    );
    return forward?.postId;
  },
  onSuccess(services, sourceId, postId) {
    const forwarderId = services.currentUser.userId;
    postStoreOf(services).addForward({ postId, sourceId, forwarderId, releasedAt: serverNow() });
  },
};
