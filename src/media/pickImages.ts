import { openScreen } from '@/app/navigation/openScreen';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import type { GalleryAsset } from '@/device/gallery';
import { mediaType } from '@/device/mediaFile';
import { showToast } from '@/ui_kit/feedback/overlay';
import { ensurePermission } from '@/ui_kit/permissions/ensurePermission';
import type { AlbumOptions } from './album/AlbumController';

/** Lets the user choose from the phone's library; nothing when they leave it or don't allow it. */
export async function pickImages(
  services: Pick<Services, 'store'>,
  options: AlbumOptions,
): Promise<GalleryAsset[]> {
  if (!(await ensurePermission(services, 'album'))) return [];
  const load = () => import('./album/AlbumPage');
  const chosen = (await openScreen<AlbumOptions, GalleryAsset[]>(load, options)) ?? [];
  const types = await Promise.all(chosen.map(({ file }) => mediaType(file)));
  // Whatever is uploaded becomes a photograph.
  if (types.includes('image/gif')) showToast(t('gifStandsStill'));
  return chosen;
}
