import { WorkerPool } from '@/device/workers';
import type { Face } from './Face';

const finder = new WorkerPool(
  () => new Worker(new URL('./faceWorker.ts', import.meta.url), { type: 'module' }),
  1,
);

/** The face in a picture, looked for on the phone itself and beside the page. The picture is used up. */
export const findFace = (picture: ImageBitmap | VideoFrame) =>
  finder.ask<Face | undefined>(picture, [picture]);

/**
 * Whether a picture shows a face with both eyes and the nose. A picture that can't be looked at counts as one
 * without: nobody is kept from an avatar for that.
 */
export async function checkAvatarFace(file: Blob): Promise<boolean> {
  try {
    const face = await findFace(await createImageBitmap(file));
    return face?.hasEyesAndNose ?? false;
  } catch {
    return false;
  }
}
