import type { Services } from '@/app/services';
import type { GalleryAsset } from '@/device/gallery';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { captureWithCamera } from './captureWithCamera';
import { type PhotoSource, PhotoSourceSheet } from './PhotoSourceSheet';
import { pickImages } from './pickImages';

/** One picture, from the camera or the album as the user likes. */
export async function pickPhoto(services: Pick<Services, 'store'>): Promise<GalleryAsset | undefined> {
  const source = await showRoundedBottomSheet<PhotoSource>(<PhotoSourceSheet />);
  if (source === 'camera') return captureWithCamera(services);
  if (source === 'album') return (await pickImages(services, { max: 1 }))[0];
  return undefined;
}
