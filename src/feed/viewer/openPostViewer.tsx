import { openViewer } from '@/ui_kit/viewer/openViewer';
import { PostViewerBars } from './PostViewerBars';
import type { PostMediaItem } from './postMedia';

/**
 * Shows photos and videos of posts in full screen. `thumbnailOf` returns an item's element on the page below.
 */
export const openPostViewer = (
  items: readonly PostMediaItem[],
  start: number,
  thumbnailOf?: (index: number) => Element | null | undefined,
): Promise<void> => openViewer({ items, start, thumbnailOf, controls: PostViewerBars });
