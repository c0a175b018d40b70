import { PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import { isUnderReview } from '@/app/addresses';
import type { Post } from '../store/Post';

export interface Cover {
  url: string;
  width: number;
  height: number;
}

/** Returns the first photo of a post or the cover of its video, if the user may see it. */
export function coverOf({ type, images, video }: Post, isOwnPost: boolean): Cover | undefined {
  const canSee = (url: string) => url !== '' && (isOwnPost || !isUnderReview(url));
  const [image] = images;
  if (image && canSee(image.url)) return image;
  if (type !== PostType.VIDEO || !video || !canSee(video.coverUrl)) return undefined;
  return { url: video.coverUrl, width: video.coverWidth, height: video.coverHeight };
}

// In units of 1/375 of the screen width.
const COVER_WIDTH = 180;
const MIN_COVER_HEIGHT = 125;
const MAX_COVER_HEIGHT = 240;

/**
 * Returns the height of a tile's cover, in units of 1/375 of the screen width. Very tall or very wide covers
 * are cropped.
 */
export function coverHeight({ width, height }: Cover): number {
  if (width === 0 || height === 0) return COVER_WIDTH;
  const fullHeight = (COVER_WIDTH * height) / width;
  return Math.min(Math.max(fullHeight, MIN_COVER_HEIGHT), MAX_COVER_HEIGHT);
}
