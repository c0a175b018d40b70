import type { LocalPath } from '@/device/files';
import type { StoredPostDraft } from './PostDrafts';

/** A photo, a video or a video's cover that must be uploaded for a post. */
export interface PostFile {
  path: LocalPath;
  kind: 'post' | 'cover' | 'video';
}

/**
 * The files of a post in upload order. The small cover comes first, so that a problem is noticed before the
 * large video is uploaded.
 */
export function postFilesOf({ media, video }: Pick<StoredPostDraft, 'media' | 'video'>): PostFile[] {
  if (!video) return media.map((path) => ({ path, kind: 'post' }));
  return [
    { path: video.coverUrl, kind: 'cover' },
    { path: video.videoUrl, kind: 'video' },
  ];
}

/** The files of a post that aren't uploaded yet. */
export const pendingUploads = (post: StoredPostDraft): PostFile[] =>
  postFilesOf(post).filter(({ path }) => !post.arrived?.[path]);
