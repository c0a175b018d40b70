import { askWorker } from '@/device/workers';

/**
 * Whether a picture shows a face with both eyes and the nose. A picture that can't be looked at counts as one
 * without: nobody is kept from an avatar for that.
 */
export async function checkAvatarFace(file: Blob): Promise<boolean> {
  const picture = await createImageBitmap(file).catch(() => undefined);
  if (!picture) return false;
  const worker = new Worker(new URL('./faceWorker.ts', import.meta.url), { type: 'module' });
  return askWorker<boolean>(worker, picture, [picture]).catch(() => false);
}
