import type { FaceResult } from '@vladmandic/human';
import type { Face } from './Face';

/** Indexes of points in the model's mesh. */
const NOSE_TIP = 1;
const LEFT_EYE = 33;
const RIGHT_EYE = 263;
const CHIN = 152;

/** Converts the model's result for one face. `isAlone` is false if the picture shows another person. */
export function describeFace({ mesh, meshRaw }: FaceResult, isAlone: boolean): Face {
  const leftEyeX = mesh[LEFT_EYE]![0];
  const rightEyeX = mesh[RIGHT_EYE]![0];
  // The model also returns positions for eyes and noses that aren't visible. If the face is turned away, the
  // nose isn't between the eyes.
  const noseBetweenEyes = (mesh[NOSE_TIP]![0] - leftEyeX) / (rightEyeX - leftEyeX);
  const isTurnedToCamera = noseBetweenEyes > 0.1 && noseBetweenEyes < 0.9;
  const isInsidePicture = meshRaw.every(([x, y]) => x >= 0 && x <= 1 && y >= 0 && y <= 1);
  return {
    hasEyesAndNose: rightEyeX > leftEyeX && noseBetweenEyes > 0 && noseBetweenEyes < 1,
    isComplete: isAlone && isTurnedToCamera && isInsidePicture,
    nosePosition: nosePositionIn(mesh),
  };
}

/** Projects the nose tip onto the line from the middle between the eyes (0) to the chin (1). */
function nosePositionIn(mesh: FaceResult['mesh']): number {
  const leftEye = mesh[LEFT_EYE]!;
  const rightEye = mesh[RIGHT_EYE]!;
  const eyes = { x: (leftEye[0] + rightEye[0]) / 2, y: (leftEye[1] + rightEye[1]) / 2 };
  const fromEyes = (point: number) => ({ x: mesh[point]![0] - eyes.x, y: mesh[point]![1] - eyes.y });
  const chin = fromEyes(CHIN);
  const nose = fromEyes(NOSE_TIP);
  return (nose.x * chin.x + nose.y * chin.y) / (chin.x ** 2 + chin.y ** 2);
}
