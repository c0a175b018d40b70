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

/** The picture that stands for a post. Posts without one, or with one under review, show their text instead. */
export function coverOf({ type, images, video }: Post): Cover | undefined {
  const [image] = images;
  if (image?.url && !isUnderReview(image.url)) return image;
  if (type !== PostType.VIDEO || !video?.coverUrl || isUnderReview(video.coverUrl)) return undefined;
  return { url: video.coverUrl, width: video.coverWidth, height: video.coverHeight };
}

/** How high a tile of 180 shows its cover: upright pictures up to 240, all others between 125 and 180. */
export function coverHeight({ width, height }: Cover): number {
  const natural = width > 0 && height > 0 ? (180 * height) / width : 180;
  return natural > 180 ? Math.min(natural, 240) : Math.max(natural, 125);
}
