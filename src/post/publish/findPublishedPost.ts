import type { PostPublicInfo } from '@/api/schema/gen/feed/v1/feed_pb';
import { photoKey } from '@/app/sync/photoKey';
import { ownPostsSince } from '@/feed/store/ownPostsSince';
import type { StoredPostDraft } from './PostDrafts';
import { postFilesOf } from './postFiles';

/**
 * Call this if the server's answer to publishing a draft got lost. Returns the post if the server has
 * published it. Another post with the same text and files would match as well, so don't edit or delete the
 * result.
 *
 * Throws an error if the signal aborts during the request, because another account may have logged in.
 */
export async function findPublishedPost(
  draft: StoredPostDraft,
  since: number,
  signal: AbortSignal,
): Promise<PostPublicInfo | undefined> {
  const posts = await ownPostsSince(since);
  signal.throwIfAborted();
  const draftFiles = postFilesOf(draft).map(({ path }) => photoKey(draft.arrived?.[path] ?? ''));
  return posts.find(
    (post) =>
      !post.forwardUser &&
      post.content === draft.text.trim() &&
      fileKeysOf(post).join() === draftFiles.join(),
  );
}

function fileKeysOf({ images, video }: PostPublicInfo): string[] {
  const urls = video?.videoUrl ? [video.coverUrl, video.videoUrl] : images.map(({ url }) => url);
  return urls.map(photoKey);
}
