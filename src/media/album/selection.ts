import type { GalleryEntry } from '@/device/gallery';

/** Pictures in the order in which they were chosen, or one video. */
export type Selection = readonly GalleryEntry[];

export const isChosen = (selection: Selection, { path }: GalleryEntry) =>
  selection.some((chosen) => chosen.path === path);

/** Whether an entry can't be selected. A selection contains either up to `max` pictures or a single video. */
export function isBlocked(selection: Selection, entry: GalleryEntry, max: number): boolean {
  const [first] = selection;
  if (!first || isChosen(selection, entry)) return false;
  return first.kind === 'video' || entry.kind === 'video' || selection.length >= max;
}

export function toggle<Entry extends GalleryEntry>(
  selection: readonly Entry[],
  entry: Entry,
  max: number,
): readonly Entry[] {
  if (isChosen(selection, entry)) return selection.filter(({ path }) => path !== entry.path);
  return isBlocked(selection, entry, max) ? selection : [...selection, entry];
}
