import { openScreen } from '@/app/navigation/openScreen';
import type { Services } from '@/app/services';
import type { GalleryAsset } from '@/device/gallery';
import { askPermission } from '@/ui_kit/permissions/askPermission';
import type { AlbumOptions } from './album/AlbumController';

/** Lets the user choose from the phone's library; nothing when they leave it or don't allow it. */
export async function pickImages(
  services: Pick<Services, 'store'>,
  options: AlbumOptions,
): Promise<GalleryAsset[]> {
  if (!(await askPermission(services, 'album'))) return [];
  const load = () => import('./album/AlbumPage');
  return (await openScreen<AlbumOptions, GalleryAsset[]>(load, options)) ?? [];
}
