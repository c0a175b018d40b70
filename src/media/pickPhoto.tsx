import type { Services } from '@/app/services';
import type { GalleryAsset } from '@/device/gallery';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { captureWithCamera } from './captureWithCamera';
import { type PhotoSource, PhotoSourceSheet } from './PhotoSourceSheet';
import { pickImages } from './pickImages';

/** Lets the user take a photo or choose one from the album. Resolves to undefined if they cancel. */
export async function pickPhoto(
  services: Pick<Services, 'store' | 'currentUser'>,
): Promise<GalleryAsset | undefined> {
  const source = await showRoundedBottomSheet<PhotoSource>(<PhotoSourceSheet />);
  if (source === 'camera') return captureWithCamera(services);
  if (source === 'album') return (await pickImages(services, { max: 1 }))[0];
  return undefined;
}
