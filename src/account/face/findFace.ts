import { WorkerPool } from '@/device/workers';
import type { Face } from './Face';
import workerAddress from './faceWorker?worker&url';

const finder = new WorkerPool(workerAddress, 1);

/** The face in a picture, looked for on the phone itself and beside the page. The picture is used up. */
export const findFace = (picture: ImageBitmap | VideoFrame) =>
  finder.ask<Face | undefined>(picture, [picture]);

/** Has what is needed to find one on the phone by the time a picture is chosen. */
export const fetchFaceModels = (): void =>
  void createImageBitmap(new ImageData(8, 8))
    .then(findFace)
    .catch(() => {});

/** In ms: somebody who saves a picture waits no longer for what is found in it. */
const PATIENCE = 1500;

export interface FaceCheck {
  /** Whether there is a face. A picture that can't be looked at, or not in time, counts as one without for now. */
  inTime(): Promise<boolean>;
  /** Whether one was found only after that, and nobody has asked for another picture since. */
  late(): Promise<boolean>;
}

/** The one that was asked for last, as its picture was saved. */
let latest: Promise<boolean> | undefined;

/** Looks for a face with both eyes and the nose from the moment in which a picture is chosen. */
export function checkAvatarFace(file: Blob): FaceCheck {
  const look = () => createImageBitmap(file).then(findFace);
  // The line may have lost one of the models, and that would be held against the picture for good.
  const check = look()
    .catch(look)
    .then(
      (face) => face?.hasEyesAndNose ?? false,
      () => false,
    );
  let isTold = false;
  return {
    async inTime() {
      latest = check;
      const isOver = new Promise<false>((resolve) => setTimeout(resolve, PATIENCE, false));
      isTold = await Promise.race([check, isOver]);
      return isTold;
    },
    async late() {
      return (await check) && !isTold && latest === check;
    },
  };
}
