import type { LocalFile } from '@/device/files';
import type { CropOptions } from './crop/CropController';
import { openScreen } from './openScreen';

/** Lets the user cut a picture to a shape; nothing when they leave. */
export const cropImageForUpload = (options: CropOptions): Promise<LocalFile | undefined> =>
  openScreen(() => import('./crop/CropPage'), options);
