import type { Media } from '../media/media';
import { webAddress } from '../settings';

/** What the website shows of the app to people who aren't in it. */
export type SharedKind = 'user' | 'post' | 'club';

const keyOf = (media: Media, kind: SharedKind, id: number) => media.shortSignature(`page ${kind} ${id}`);

/** Only who is given its address finds the page: whoever counts up the numbers would read about everybody. */
export const sharedAddress = (media: Media, kind: SharedKind, id: number) =>
  `${webAddress.website}/${kind}/${id}?key=${keyOf(media, kind, id)}`;

export const isShared = (media: Media, kind: SharedKind, id: number, key: string | null) =>
  key === keyOf(media, kind, id);
