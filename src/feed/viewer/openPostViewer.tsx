import { openViewer } from '@/ui_kit/viewer/openViewer';
import { PostViewerBars } from './PostViewerBars';
import type { PostMediaItem } from './postMedia';

/**
 * Photos and videos of posts over the whole screen, with what can be said and done about each post.
 * `placeOf` finds an item on the page beneath.
 */
export const openPostViewer = (
  items: readonly PostMediaItem[],
  start: number,
  placeOf?: (index: number) => Element | null | undefined,
): Promise<void> => openViewer({ items, start, thumbnailOf: placeOf, controls: PostViewerBars });
