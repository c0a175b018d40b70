import { openScreen } from '@/app/navigation/openScreen';
import type { CropOptions, CroppedImage } from './crop/CropController';

/** Lets the user crop a picture. Resolves to undefined if they cancel. */
export const cropImageForUpload = (options: CropOptions): Promise<CroppedImage | undefined> =>
  openScreen(() => import('./crop/CropPage'), options);
