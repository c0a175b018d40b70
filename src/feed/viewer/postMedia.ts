import type { ViewerItem } from '@/ui_kit/viewer/Viewer';
import type { Post } from '../store/Post';

/** One photo of a post, or its video. */
export interface PostMediaItem extends ViewerItem {
  postId: number;
  indexInPost: number;
}

/** Returns the viewer items of a post. */
export function mediaOf({ postId, images, hdImages, video }: Post): PostMediaItem[] {
  if (video?.videoUrl) {
    const { videoUrl: url, coverUrl: cover } = video;
    return [{ postId, indexInPost: 0, isVideo: true, url, cover }];
  }
  return images.map(
    ({ url }, indexInPost): PostMediaItem => ({
      postId,
      indexInPost,
      url,
      fullSizeUrl: hdImages[indexInPost],
    }),
  );
}
