import type { ViewerItem } from '@/ui_kit/viewer/Viewer';
import type { Post } from '../store/Post';

/** One photo of a post, or its video. */
export interface PostMediaItem extends ViewerItem {
  postId: number;
  indexInPost: number;
}

/** Returns the photos of a post, or its video, as items for the full-screen viewer. */
export function mediaOf({ postId, images, hdImages, video }: Post): PostMediaItem[] {
  if (video?.videoUrl) {
    return [{ postId, indexInPost: 0, isVideo: true, url: video.videoUrl, cover: video.coverUrl }];
  }
  return images.map(({ url }, index) => ({
    postId,
    indexInPost: index,
    url,
    fullSizeUrl: hdImages[index],
  }));
}
