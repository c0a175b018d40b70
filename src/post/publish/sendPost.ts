import { ConnectError } from '@connectrpc/connect';
import { FeedPost } from '@/api/client/feed';
import type { PostPublicInfo } from '@/api/schema/gen/feed/v1/feed_pb';
import type { Services } from '@/app/services';
import { type TextKey, t } from '@/app/texts/texts';
import { showToast } from '@/ui_kit/feedback/overlay';
import { findPosition } from './findPosition';
import type { MediaCompressor } from './MediaCompressor';
import { postDraftsOf } from './PostDrafts';
import { pendingUploads } from './postFiles';
import { publishProgress } from './publishProgress';
import { createPostInfo, createPublishRequest } from './publishRequest';
import { PostUploadError, uploadPostFiles } from './uploadPostFiles';

/**
 * Uploads the files of a draft, then publishes it. If that fails, shows the reason and resolves to undefined.
 * Throws a `ConnectError` if the server doesn't answer.
 */
export async function sendPost(
  services: Services,
  draftId: number,
  compressor: MediaCompressor,
): Promise<PostPublicInfo | undefined> {
  const drafts = postDraftsOf(services);
  const { signal } = services.currentUser.session;
  const draft = drafts.find(draftId);
  if (!draft) return undefined;
  const isCompressed = compressor.progressOf(pendingUploads(draft)) === 1;
  const progress = publishProgress.add(isCompressed ? 'upload' : 'compress');
  try {
    const { sent, ...post } = await uploadPostFiles(draft, { drafts, compressor, progress, signal });
    progress.update('publish', 0);
    const position = post.place ?? (await findPosition(services.location));
    const request = createPublishRequest(post, await drafts.findMedia(post), position);
    // If the server doesn't answer, the app later checks whether this version was published.
    await drafts.save({ ...post, sent: post });
    signal.throwIfAborted();
    const reply = await FeedPost.publish(request);
    if (reply) return createPostInfo(reply.postId, request, services.currentUser.profile);
    // The server has refused this version, so it can't have been published. Remove `sent` from the draft.
    await drafts.save(post);
    return undefined;
  } catch (error) {
    // Rethrow the error after a logout or a connection failure. The submission then continues after the next
    // login, or once the server can be reached.
    if (signal.aborted || error instanceof ConnectError) throw error;
    const reason = error instanceof PostUploadError ? error.reason : 'postKeptAsDraft';
    showPublishError((await drafts.saveAgain(draftId)) ? reason : 'phoneFull');
    services.reportError(error);
    return undefined;
  } finally {
    publishProgress.finish(progress);
  }
}

export const showPublishError = (reason: TextKey) => showToast(t('publishFailedBecause', { x: t(reason) }));
