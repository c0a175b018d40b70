import { FeedPost } from '@/api/client/feed';
import { requireReply } from '@/app/sync/requireReply';
import type { SubmissionKind } from '@/app/sync/SubmissionKind';
import { canBeAfter } from '@/app/timeLabels';
import { serverNow } from '@/device/serverClock';
import { postStoreOf } from '../store/postStoreOf';

/** Forwards a post to the user's own profile. Takes the post's id and returns the id of the forward. */
export const forwardSubmission: SubmissionKind<number, number> = {
  name: 'forward',
  send: async (_, sourceId) => (await FeedPost.forward(sourceId))?.postId,
  async findExisting(_, sourceId, since) {
    const { list } = requireReply(await FeedPost.getListBySelf(20, 0));
    const found = list.find(
      (post) => post.forwardUser && post.sourceId === sourceId && canBeAfter(post.releaseTime, since),
    );
    return found?.postId;
  },
  onSuccess: (services, sourceId, postId) =>
    postStoreOf(services).addForward({
      ...{ postId, sourceId, forwarderId: services.currentUser.userId },
      releasedAt: serverNow(),
    }),
};
