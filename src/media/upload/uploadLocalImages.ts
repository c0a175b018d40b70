import type { Services } from '@/app/services';
import { isLocalPath } from '@/device/files';
import { uploadImage } from './uploadImage';

/**
 * Uploads the pictures of an album that exist only on the phone. Resolves to the album with the paths of the
 * uploads instead of the local paths. Leaves out pictures whose local file was deleted. Rejects if an upload
 * fails.
 */
export async function uploadLocalImages(
  { device }: Pick<Services, 'device'>,
  album: readonly string[],
): Promise<string[]> {
  const uploaded: string[] = [];
  for (const picture of album) {
    const file = isLocalPath(picture) ? await device.files.find(picture) : undefined;
    if (file) uploaded.push(await uploadImage(file, 'profile'));
    else if (!isLocalPath(picture)) uploaded.push(picture);
  }
  return uploaded;
}
