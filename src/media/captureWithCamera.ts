import type { Services } from '@/app/services';
import type { GalleryAsset } from '@/device/gallery';
import { askPermission } from '@/ui_kit/permissions/askPermission';
import { openScreen } from './openScreen';

/** Lets the user take a picture, which also goes into the phone's library; nothing when they leave it. */
export async function captureWithCamera(
  services: Pick<Services, 'store'>,
): Promise<GalleryAsset | undefined> {
  if (!(await askPermission(services, 'cameraPhoto'))) return undefined;
  return openScreen(() => import('./camera/CameraPage'), {});
}
