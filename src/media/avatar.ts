import type { Services } from '@/app/services';
import type { LocalFile } from '@/device/files';
import { cropImageForUpload } from './cropImageForUpload';
import { pickPhoto } from './pickPhoto';
import { uploadImage } from './upload/uploadImage';

const MAX_SIZE = { width: 750, height: 750 };

/** Lets the user take or choose a photo and crop it to a square. Resolves to undefined if they cancel. */
export async function pickAvatarPhoto(
  services: Pick<Services, 'store' | 'currentUser'>,
): Promise<LocalFile | undefined> {
  const picture = await pickPhoto(services);
  return picture && cropImageForUpload({ picture, maxSize: MAX_SIZE, isRound: true });
}

/** Resolves to the picture's path in the object store, which the profile API expects. */
export const uploadAvatar = ({ file }: LocalFile): Promise<string> => uploadImage(file, 'profile');
