import { WorkerPool } from '@/device/workers';
import type { Face } from './Face';
import workerUrl from './faceWorker?worker&url';

const worker = new WorkerPool(workerUrl, 1);

/**
 * Finds a face in a picture, without sending it to a server. The picture is closed and can't be used
 * afterwards.
 */
export const findFace = (picture: ImageBitmap | VideoFrame) =>
  worker.run<Face | undefined>(picture, [picture]);

/** Loads the worker and its models before they are needed, by running it on an empty picture. */
export const fetchFaceModels = (): Promise<unknown> =>
  createImageBitmap(new ImageData(8, 8))
    .then(findFace)
    .catch(() => {});
