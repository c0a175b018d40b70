/*
 * Defines how a comment is sent, found again after a lost answer, and settled. The draft stored on
 * the device links the steps: `rollback` puts it back, `onSuccess` removes it if it is still as
 * restored, and `onFoundLater` informs the user only if it has changed.
 */
import { Code } from '@connectrpc/connect';
import { FeedComment } from '@/api/client/feed';
import { PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import type { SubmissionKind } from '@/app/sync/SubmissionKind';
import { t } from '@/app/texts/texts';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { showToast } from '@/ui_kit/feedback/overlay';
import { commentStoreOf } from '../comments/Comment';
import { showAlreadyPublished } from '../showAlreadyPublished';
import { isRestored, restoreSentDraft } from './CommentDraftStorage';
import type { CommentInput } from './CommentInput';
import { findPublishedComment } from './findPublishedComment';

/** Sends a comment, and resolves to its id. */
export const commentSubmission: SubmissionKind<CommentInput, number> = {
  name: 'comment',
  // `draft` is split off because it concerns only this device and isn't published. If a reply is
  // refused with `NotFound`, the comment it answers is marked as deleted in the store.
  async send(services, { draft, ...written }) {
    const { replyId } = written;
    const onRefused = (code: Code) => {
      if (replyId && code === Code.NotFound) commentStoreOf(services).patch(replyId, { isDeleted: true });
    };
    return (await FeedComment.publish(written, onRefused))?.commentId;
  },

  async findExisting({ currentUser }, comment, since) {
    return (await findPublishedComment(comment, currentUser.userId, since))?.id;
  },

  onSuccess({ store }, { postId, draft }) {
    // Updates the cached comments, which the post's page shows until the server answers.
    void FeedComment.getCommentList(postId, 0, { silent: true });
    // Removes a draft that was restored because the server didn't answer. The server has published the
    // comment after all.
    if (draft && isRestored(store, draft)) return store.remove(draft.key);
  },

  rollback(services, { draft }) {
    return draft && restoreSentDraft(services, draft);
  },

  // An unchanged restored draft needs no message. If the post can't be loaded, its type falls back
  // to `PICTURE`.
  async onFoundLater(services, { postId, content, draft }, commentId) {
    const hasChangedDraft = draft && !isRestored(services.store, draft);
    if (!hasChangedDraft) return;
    const posts = postStoreOf(services);
    await posts.loadDetail(postId, { silent: true });
    const { type } = posts.post(postId) ?? { type: PostType.PICTURE };
    await showAlreadyPublished({ content, postId, type, commentId });
  },

  onAbandoned: () => showToast(t('commentUnsent')),
};
