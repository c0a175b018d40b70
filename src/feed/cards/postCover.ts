import { PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import { mediaHosts } from '@/app/addresses';
import type { Post } from '../store/Post';

export interface Cover {
  url: string;
  width: number;
  height: number;
}

/** Nobody has approved these pictures yet: only their author sees them. */
export const isUnderReview = (address: string) => address.startsWith(mediaHosts.underReview);

/** The picture that stands for a post. One without, or with one that this user doesn't see yet, shows its text. */
export function coverOf({ type, images, video }: Post, isOwn = false): Cover | undefined {
  const isSeen = (url: string) => url !== '' && (isOwn || !isUnderReview(url));
  const [image] = images;
  if (image && isSeen(image.url)) return image;
  if (type !== PostType.VIDEO || !video || !isSeen(video.coverUrl)) return undefined;
  return { url: video.coverUrl, width: video.coverWidth, height: video.coverHeight };
}

/** How high a tile of 180 shows its cover: upright pictures up to 240, all others between 125 and 180. */
export function coverHeight({ width, height }: Cover): number {
  const natural = width > 0 && height > 0 ? (180 * height) / width : 180;
  return natural > 180 ? Math.min(natural, 240) : Math.max(natural, 125);
}
