/*
 * Sends the forward of a post, looks for one that has already been made, and adds a successful one
 * to the post store.
 */
import { FeedPost } from '@/api/client/feed';
import { answered, type SubmissionKind } from '@/app/sync/Submissions';
import { isSince } from '@/app/timeLabels';
import { serverNow } from '@/device/serverClock';
import { postStoreOf } from '../store/postStoreOf';

/** Puts somebody's post among the user's own, by its id; gives the forward's. */
export const forwarding: SubmissionKind<number, number> = {
  name: 'forward',
  send: async (_, sourceId) => (await FeedPost.forward(sourceId))?.postId,
  async find(_, sourceId, since) {
    const { list } = answered(await FeedPost.getListBySelf(20, 0));
    // The time matters because the user may have forwarded the same post before, and that older
    // forward must not match.
    const found = list.find(
      (post) => post.forwardUser && post.sourceId === sourceId && isSince(post.releaseTime, since),
    );
    return found?.postId;
  },
  // `send` passes on just the id, so the release time is taken from the server clock.
  finish: (services, sourceId, postId) =>
    postStoreOf(services).addForward({
      ...{ postId, sourceId, forwarderId: services.currentUser.userId },
      releasedAt: serverNow(),
    }),
};
