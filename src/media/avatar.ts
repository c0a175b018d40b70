import type { Services } from '@/app/services';
import type { LocalFile } from '@/device/files';
import { cropImageForUpload } from './cropImageForUpload';
import { pickPhoto } from './pickPhoto';
import { uploadImage } from './upload/uploadImage';

const MAX_SIZE = { width: 750, height: 750 };

/** A square picture from the album or the camera; nothing when the user leaves on the way. */
export async function pickAvatarPhoto(services: Pick<Services, 'store'>): Promise<LocalFile | undefined> {
  const picture = await pickPhoto(services);
  return picture && cropImageForUpload({ picture, most: MAX_SIZE, round: true });
}

/** Gives the object path that the profile takes. */
export const uploadAvatar = ({ file }: LocalFile): Promise<string> => uploadImage(file, 'profile');
