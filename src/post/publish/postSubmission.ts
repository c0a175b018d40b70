import type { PostPublicInfo } from '@/api/schema/gen/feed/v1/feed_pb';
import type { Services } from '@/app/services';
import type { SubmissionKind } from '@/app/sync/SubmissionKind';
import { submissionsOf } from '@/app/sync/Submissions';
import { t } from '@/app/texts/texts';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { showToast } from '@/ui_kit/feedback/overlay';
import { showAlreadyPublished } from '../showAlreadyPublished';
import { findPublishedPost } from './findPublishedPost';
import { MediaCompressor } from './MediaCompressor';
import { contentOf, postDraftsOf, type StoredPostDraft } from './PostDrafts';
import { sendPost, showPublishError } from './sendPost';

/**
 * Publishes a post in the background. The post stays a draft until the server confirms it.
 *
 * `compressor` has been compressing the files while the user was writing, so they are usually ready. It is
 * stopped when they are no longer needed.
 */
export async function publishPost(
  services: Services,
  post: StoredPostDraft,
  compressor: MediaCompressor,
): Promise<void> {
  void postDraftsOf(services).save(post);
  const submission = { ...postSubmission, send: () => sendPost(services, post.id, compressor) };
  try {
    await submissionsOf(services).submit(submission, post.id);
  } finally {
    compressor.stop();
  }
}

/** Submits a post or a check-in (a post that is published at a place), identified by the id of its draft. */
export const postSubmission: SubmissionKind<number, PostPublicInfo> = {
  name: 'post',

  /**
   * Continues a submission from an earlier session, so the files must be compressed again. For new posts,
   * `publishPost` replaces this function.
   */
  async send(services, id) {
    const compressor = new MediaCompressor(services);
    try {
      return await sendPost(services, id, compressor);
    } finally {
      compressor.stop();
    }
  },

  /**
   * If the user has edited the draft since it was sent, shows the published post in a dialog and resolves to
   * undefined, so that the draft is published as a new post.
   */
  async findExisting(services, id, since) {
    const drafts = postDraftsOf(services);
    const draft = drafts.find(id);
    if (!draft) return undefined;
    const { sent = draft } = draft;
    const published = await findPublishedPost(sent, since, services.currentUser.session.signal);
    // The user may have edited the draft during the search.
    const current = drafts.find(id) ?? draft;
    if (!published || contentOf(sent) === contentOf(current)) return published;
    await showAlreadyPublished(published);
    return undefined;
  },

  async onSuccess(services, id, info) {
    const drafts = postDraftsOf(services);
    postStoreOf(services).addPublished(info, drafts.find(id)?.clubId);
    showToast(t('published'));
    await drafts.remove(id);
  },

  async onUnanswered(services, id) {
    showToast(t((await postDraftsOf(services).saveAgain(id)) ? 'postKeptAsDraft' : 'phoneFull'));
  },

  onAbandoned(services, id) {
    // If the draft no longer exists, the post was published, so don't show an error. The app was closed
    // before it could remove the submission.
    if (postDraftsOf(services).find(id)) showPublishError('postKeptAsDraft');
  },
};
