import { apiEnvironment } from '@/api/client/environment';
import { formatDate } from '@/app/dates';
import { compressImageToSize } from '@/device/pictures/pictures';
import { nameUpload } from './nameUpload';
import { putObject, type UploadOptions } from './objectStore';

/** New uploads go to this bucket. They are reviewed before other users can see them. */
const BUCKET = 'quon-audit-test';

/** The kinds of pictures, each with its maximum file size and the first letter of its object keys. */
const kinds = {
  post: { letter: 'p', megabytes: 5 },
  cover: { letter: 'p', megabytes: 2 },
  comment: { letter: 'c', megabytes: 1 },
  report: { letter: 'r', megabytes: 1 },
  profile: { letter: 'u', megabytes: 3 },
  place: { letter: 'l', megabytes: 1 },
  face: { letter: 'i', megabytes: 1 },
};
type ImageKind = keyof typeof kinds;

/**
 * Compresses a picture to the maximum size of its kind and uploads it. Resolves to the picture's path in the
 * object store, which API requests use. Rejects if the picture is unreadable, if the upload fails, or if the
 * user logs out in the meantime.
 */
export async function uploadImage(file: Blob, kind: ImageKind): Promise<string> {
  const signal = apiEnvironment().session.requestSignal;
  return uploadCompressed(await compressForUpload(file, kind), kind, { signal });
}

/** Compresses a picture in advance, before the user sends it. `uploadCompressed` uploads the result. */
export const compressForUpload = (file: Blob, kind: ImageKind) =>
  compressImageToSize(file, kinds[kind].megabytes);

export async function uploadCompressed(file: Blob, kind: ImageKind, options: UploadOptions): Promise<string> {
  const { date, name } = nameUpload();
  const key = `${kinds[kind].letter}i/${monthOf(date)}/${name}.jpg`;
  await putObject({ bucket: BUCKET, key, file, contentType: 'image/jpeg' }, options);
  return `${BUCKET}/${key}`;
}

/** Uploads the video of a post. Resolves to the video's path in the object store. */
export async function uploadVideo(file: Blob, options: UploadOptions): Promise<string> {
  const { date, name } = nameUpload();
  const key = `pv/${monthOf(date)}/${name}.mp4`;
  await putObject({ bucket: BUCKET, key, file, contentType: 'video/mp4' }, options);
  return `${BUCKET}/${key}`;
}

const monthOf = (date: Date) => formatDate(date, 'yyyy-MM');
