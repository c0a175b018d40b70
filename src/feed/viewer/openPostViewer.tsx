import { openViewer } from '@/ui_kit/viewer/openViewer';
import type { ViewerItem } from '@/ui_kit/viewer/Viewer';
import type { Post } from '../store/Post';
import { PostViewerBars } from './PostViewerBars';

/** One photo of a post, or its video. */
export interface PostMediaItem extends ViewerItem {
  postId: number;
  indexInPost: number;
}

/** All that a post shows, as the viewer counts it. */
export function mediaOf({ postId, images, hdImages, video }: Post): PostMediaItem[] {
  if (video?.videoUrl) {
    const { videoUrl: url, coverUrl: cover } = video;
    return [{ postId, indexInPost: 0, isVideo: true, url, cover }];
  }
  return images.map(({ url }, indexInPost) => ({ postId, indexInPost, url, full: hdImages[indexInPost] }));
}

/**
 * Photos and videos of posts over the whole screen, with what can be said and done about each post.
 * `placeOf` finds an item on the page beneath.
 */
export const openPostViewer = (
  items: readonly PostMediaItem[],
  start: number,
  placeOf?: (index: number) => Element | null | undefined,
): Promise<void> => openViewer({ items, start, placeOf, bars: PostViewerBars });
