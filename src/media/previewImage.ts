import type { GalleryAsset } from '@/device/gallery';
import { openScreen } from './openScreen';
import type { ImagePreviewOptions } from './preview/ImagePreviewPage';

/** Shows a picked picture before it is sent; nothing when the user goes back. */
export const previewImage = (picture: GalleryAsset) =>
  openScreen<ImagePreviewOptions, GalleryAsset>(() => import('./preview/ImagePreviewPage'), { picture });
