import { PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import { mediaHosts } from '@/app/addresses';
import type { Post } from '../store/Post';

export interface Cover {
  url: string;
  width: number;
  height: number;
}

/** Pictures that a moderator hasn't approved yet. Only their author may see them. */
export const isUnderReview = (address: string) => address.startsWith(mediaHosts.underReview);

/** The post's first photo or its video's cover. Undefined if there is none, or none that the user may see. */
export function coverOf({ type, images, video }: Post, isOwn = false): Cover | undefined {
  const canSee = (url: string) => url !== '' && (isOwn || !isUnderReview(url));
  const [image] = images;
  if (image && canSee(image.url)) return image;
  if (type !== PostType.VIDEO || !video || !canSee(video.coverUrl)) return undefined;
  return { url: video.coverUrl, width: video.coverWidth, height: video.coverHeight };
}

/** The height of a cover in design units. Its width is 180. Extreme formats are cropped. */
export function coverHeight({ width, height }: Cover): number {
  const natural = width > 0 && height > 0 ? (180 * height) / width : 180;
  return natural > 180 ? Math.min(natural, 240) : Math.max(natural, 125);
}
