import { openScreen } from '@/app/navigation/openScreen';
import type { CropOptions, CroppedImage } from './crop/CropController';

/** Lets the user cut a picture; nothing when they leave. */
export const cropImageForUpload = (options: CropOptions): Promise<CroppedImage | undefined> =>
  openScreen(() => import('./crop/CropPage'), options);
