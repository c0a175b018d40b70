import { uploadImage } from './upload/uploadImage';

/** A picture on the phone. */
export interface LocalImage {
  file: Blob;
  address: string;
}

export async function pickAvatarPhoto(): Promise<LocalImage | undefined> {
  const input = document.createElement('input');
  input.type = 'file';
  input.accept = 'image/*';
  const file = await new Promise<File | undefined>((resolve) => {
    input.onchange = () => resolve(input.files?.[0]);
    input.oncancel = () => resolve(undefined);
    input.click();
  });
  return file && { file, address: URL.createObjectURL(file) };
}

/** Gives the object path that the profile takes. */
export const uploadAvatar = ({ file }: LocalImage): Promise<string> => uploadImage(file, 'profile');
