import { openScreen } from '@/app/navigation/openScreen';
import type { ImagePreviewOptions, PreviewedImage } from './preview/ImagePreviewPage';

/** Shows a picked picture before it is sent. Resolves to undefined if the user cancels. */
export const previewImage = (options: ImagePreviewOptions) =>
  openScreen<ImagePreviewOptions, PreviewedImage>(() => import('./preview/ImagePreviewPage'), options);
