import { openScreen } from '@/app/navigation/openScreen';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import type { GalleryAsset } from '@/device/gallery';
import { mediaType } from '@/device/mediaFile';
import { showToast } from '@/ui_kit/feedback/overlay';
import { ensurePermission } from '@/ui_kit/permissions/ensurePermission';
import type { AlbumOptions } from './album/AlbumController';

/** Lets the user choose pictures or a video from the gallery. Resolves to an empty list if they cancel. */
export async function pickImages(
  services: Pick<Services, 'store' | 'currentUser'>,
  options: AlbumOptions,
): Promise<GalleryAsset[]> {
  if (!(await ensurePermission(services, 'album'))) return [];
  const load = () => import('./album/AlbumPage');
  const chosen = (await openScreen<AlbumOptions, GalleryAsset[]>(load, options)) ?? [];
  const types = await Promise.all(chosen.map(({ file }) => mediaType(file)));
  // Uploads are converted to JPEG, so animated GIFs become still pictures.
  if (types.includes('image/gif')) showToast(t('gifStandsStill'));
  return chosen;
}
