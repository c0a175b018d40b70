import { openScreen } from '@/app/navigation/openScreen';
import type { Services } from '@/app/services';
import { camera } from '@/device/camera';
import type { GalleryAsset } from '@/device/gallery';
import { ensurePermission } from '@/ui_kit/permissions/ensurePermission';
import type { CameraOptions } from './camera/CameraController';

/** Lets the user take a photo or video, and adds it to the gallery. Resolves to undefined if they cancel. */
export async function captureWithCamera(
  services: Pick<Services, 'store' | 'currentUser'>,
  options: CameraOptions = {},
): Promise<GalleryAsset | undefined> {
  const allowVideo = options.allowVideo && camera.canRecord;
  if (!(await ensurePermission(services, allowVideo ? 'cameraVideo' : 'cameraPhoto'))) return undefined;
  return openScreen<CameraOptions, GalleryAsset>(() => import('./camera/CameraPage'), { allowVideo });
}
