import type { Media } from '../media/media';
import { webOrigins } from '../settings';

/** What users can share with people outside the app. */
export type SharedKind = 'user' | 'post' | 'club';

const keyOf = (media: Media, kind: SharedKind, id: number) => media.signatures.sealOf(`page ${kind} ${id}`);

/**
 * The page opens only with the key in its URL. Otherwise, scrapers
 * could read all profiles by trying one id after the other.
 */
export const sharedPageUrl = (media: Media, kind: SharedKind, id: number) =>
  `${webOrigins.website}/${kind}/${id}?key=${keyOf(media, kind, id)}`;

export const isShared = (media: Media, kind: SharedKind, id: number, key: string | null) =>
  key === keyOf(media, kind, id);
