import { askWorker } from '@/device/workers';
import type { Bounds } from './compressToSize';

export interface CompressOrder {
  file: Blob;
  /** In bytes. */
  target: number;
  bounds?: Bounds;
}

export interface CropOrder {
  file: Blob;
  /** In the picture's own pixels. */
  area: { x: number; y: number; width: number; height: number };
  /** The result is made smaller to fit, never larger. */
  most: Bounds;
}

export type PictureOrder = CompressOrder | CropOrder;

const MEGABYTE = 1_048_576;

/** The picture as a JPEG below a size; fails when it can't be read. */
export const compressImageToSize = (file: Blob, megabytes: number, bounds?: Bounds) =>
  inTurn<Blob>({ file, target: megabytes * MEGABYTE, bounds });

export const cropImage = (order: CropOrder) => inTurn<Blob>(order);

let last: Promise<unknown> = Promise.resolve();

/** One after the other: a large photograph takes a few hundred megabytes while it is worked on. */
function inTurn<Result>(order: PictureOrder): Promise<Result> {
  const work = last.then(() =>
    askWorker<Result>(new Worker(new URL('./pictureWorker.ts', import.meta.url), { type: 'module' }), order),
  );
  last = work.catch(() => {});
  return work;
}
