import { FeedPost } from '@/api/client/feed';
import type { SubmissionKind } from '@/app/sync/SubmissionKind';
import { serverNow } from '@/device/serverClock';
import { ownPostsSince } from '../store/ownPostsSince';
import { postStoreOf } from '../store/postStoreOf';

/**
 * Forwards a post to the user's own profile. Takes the id of the original post and returns the id of the
 * forwarded post.
 */
export const forwardSubmission: SubmissionKind<number, number> = {
  name: 'forward',
  send: async (_, sourceId) => (await FeedPost.forward(sourceId))?.postId,
  async findExisting(_, sourceId, since) {
    const posts = await ownPostsSince(since);
    const forward = posts.find((post) => post.forwardUser && post.sourceId === sourceId);
    return forward?.postId;
  },
  onSuccess(services, sourceId, postId) {
    const forwarderId = services.currentUser.userId;
    postStoreOf(services).addForward({ postId, sourceId, forwarderId, releasedAt: serverNow() });
  },
};
