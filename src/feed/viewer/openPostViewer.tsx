import { openViewer } from '@/ui_kit/viewer/openViewer';
import type { ThumbnailOf } from '@/ui_kit/viewer/ViewerStage';
import { PostViewerBars } from './PostViewerBars';
import type { PostMediaItem } from './postMedia';

/** Shows photos and videos of posts in full screen, with a link to each post. */
export const openPostViewer = (
  items: readonly PostMediaItem[],
  start: number,
  thumbnailOf?: ThumbnailOf,
): Promise<void> => openViewer({ items, start, thumbnailOf, controls: PostViewerBars });
