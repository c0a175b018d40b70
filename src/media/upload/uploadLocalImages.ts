import type { Services } from '@/app/services';
import { isLocalPath } from '@/device/files';
import { uploadImage } from './uploadImage';

/**
 * An album as the back end takes it: what is only on the phone is uploaded, all else stays as it is named. Fails
 * rather than leave a picture out that could be sent later; one that has left the phone is gone.
 */
export async function uploadLocalImages(
  { device }: Pick<Services, 'device'>,
  album: readonly string[],
): Promise<string[]> {
  const sent: string[] = [];
  for (const picture of album) {
    const file = isLocalPath(picture) ? await device.files.find(picture) : undefined;
    if (file) sent.push(await uploadImage(file, 'profile'));
    else if (!isLocalPath(picture)) sent.push(picture);
  }
  return sent;
}
