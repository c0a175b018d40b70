import type { GalleryEntry } from '@/device/gallery';

/** Photos in the order in which they were chosen, or one video. */
export type Selection = readonly GalleryEntry[];

export const isChosen = (selection: Selection, { path }: GalleryEntry) =>
  selection.some((chosen) => chosen.path === path);

/** Whether an entry can't join: photos and videos don't mix, one video is enough, and there is a most. */
export function isBlocked(selection: Selection, entry: GalleryEntry, most: number): boolean {
  const [first] = selection;
  if (!first || isChosen(selection, entry)) return false;
  return first.kind === 'video' || entry.kind === 'video' || selection.length >= most;
}

export function toggled(selection: Selection, entry: GalleryEntry, most: number): Selection {
  if (isChosen(selection, entry)) return selection.filter(({ path }) => path !== entry.path);
  return isBlocked(selection, entry, most) ? selection : [...selection, entry];
}
