import { formatDate } from '@/app/dates';
import { compressImageToSize } from '@/device/pictures/pictures';
import { nameUpload } from './nameUpload';
import { type OnProgress, putObject } from './objectStore';

/** Every upload begins here and is looked at before others see it. */
const BUCKET = 'quon-audit-test';

/** What a picture is for: the letter that its key begins with, and how large it may be. */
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
 * Compresses a picture as much as its kind asks for and uploads it. Gives the object path under which the back end
 * knows it; fails when the picture can't be read or doesn't arrive.
 */
export async function uploadImage(file: Blob, kind: ImageKind, onProgress?: OnProgress): Promise<string> {
  return uploadCompressed(await compressForUpload(file, kind), kind, onProgress);
}

/** For those who compress while the user still writes. */
export const compressForUpload = (file: Blob, kind: ImageKind) =>
  compressImageToSize(file, kinds[kind].megabytes);

export async function uploadCompressed(
  file: Blob,
  kind: ImageKind,
  onProgress?: OnProgress,
  signal?: AbortSignal,
): Promise<string> {
  const { date, name } = nameUpload();
  const key = `${kinds[kind].letter}i/${monthOf(date)}/${name}.jpg`;
  await putObject(BUCKET, key, file, 'image/jpeg', onProgress, signal);
  return `${BUCKET}/${key}`;
}

/** The video of a post. */
export async function uploadVideo(
  file: Blob,
  onProgress?: OnProgress,
  signal?: AbortSignal,
): Promise<string> {
  const { date, name } = nameUpload();
  const key = `pv/${monthOf(date)}/${name}.mp4`;
  await putObject(BUCKET, key, file, 'video/mp4', onProgress, signal);
  return `${BUCKET}/${key}`;
}

const monthOf = (date: Date) => formatDate(date, 'yyyy-MM');
