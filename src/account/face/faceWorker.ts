import Human, { type FaceResult } from '@vladmandic/human';
import { handleTasks } from '@/device/workers';
import type { Face } from './Face';

// Detects faces. The library and its models are larger than the whole app, so they load only when needed.

/** The build renames these files, but the library requests them by their original names. */
const files: Record<string, string> = import.meta.glob(
  [
    '../../../node_modules/@vladmandic/human/models/{blazeface,facemesh}.{json,bin}',
    '../../../node_modules/@tensorflow/tfjs-backend-wasm/dist/*.wasm',
  ],
  { query: '?url', import: 'default', eager: true, exhaustive: true },
);
const byName = new Map(Object.entries(files).map(([path, address]) => [nameOf(path), address]));
const DOWNLOAD_TIMEOUT_MS = 30_000;
const originalFetch = self.fetch;
self.fetch = (request, options) => {
  const address = String(request instanceof Request ? request.url : request);
  // A stalled download must fail, so that the next detection starts it again.
  const signal = AbortSignal.timeout(DOWNLOAD_TIMEOUT_MS);
  return originalFetch(byName.get(nameOf(address)) ?? address, { ...options, signal });
};

function nameOf(path: string): string {
  return path.slice(path.lastIndexOf('/') + 1);
}

const off = { enabled: false };
const human = new Human({
  backend: 'wasm',
  modelBasePath: '/',
  wasmPath: '/',
  cacheModels: false,
  cacheSensitivity: 0,
  debug: false,
  filter: off,
  gesture: off,
  body: off,
  hand: off,
  object: off,
  segmentation: off,
  face: {
    enabled: true,
    detector: { maxDetected: 2, rotation: false, minConfidence: 0.3 },
    mesh: { enabled: true },
    iris: off,
    emotion: off,
    description: off,
  },
});

handleTasks(async (picture: ImageBitmap | VideoFrame): Promise<Face | undefined> => {
  const { face } = await human.detect(pixelsOf(picture));
  const [first, second] = face;
  return first && describe(first, second === undefined || second.boxRaw[2] < BACKGROUND_FACE_WIDTH);
});

/** As a share of the picture's width. A narrower second face belongs to a person in the background. */
const BACKGROUND_FACE_WIDTH = 0.25;
const MAX_SIDE = 640;

function pixelsOf(picture: ImageBitmap | VideoFrame): ImageData {
  const [width, height] =
    'displayWidth' in picture
      ? [picture.displayWidth, picture.displayHeight]
      : [picture.width, picture.height];
  const scale = Math.min(1, MAX_SIDE / Math.max(width, height));
  const canvas = new OffscreenCanvas(Math.round(width * scale), Math.round(height * scale));
  const context = canvas.getContext('2d', { willReadFrequently: true })!;
  context.drawImage(picture, 0, 0, canvas.width, canvas.height);
  picture.close();
  return context.getImageData(0, 0, canvas.width, canvas.height);
}

/** Indexes of points in the model's mesh. */
const NOSE_TIP = 1;
const LEFT_EYE = 33;
const RIGHT_EYE = 263;
const CHIN = 152;

function describe({ mesh, meshRaw }: FaceResult, isAlone: boolean): Face {
  const xOf = (point: number) => mesh[point]![0];
  const [leftEye, nose, rightEye] = [xOf(LEFT_EYE), xOf(NOSE_TIP), xOf(RIGHT_EYE)];
  // The model also guesses hidden points. If the face is turned away, the nose isn't between the eyes.
  const noseBetweenEyes = (nose - leftEye) / (rightEye - leftEye);
  return {
    hasEyesAndNose: rightEye > leftEye && noseBetweenEyes > 0 && noseBetweenEyes < 1,
    isComplete:
      isAlone &&
      noseBetweenEyes > 0.1 &&
      noseBetweenEyes < 0.9 &&
      meshRaw.every(([x, y]) => x >= 0 && x <= 1 && y >= 0 && y <= 1),
    nosePosition: nosePositionIn(mesh),
  };
}

/** Projects the nose tip onto the line from the middle between the eyes (0) to the chin (1). */
function nosePositionIn(mesh: FaceResult['mesh']): number {
  const [[leftX, leftY], [rightX, rightY]] = [mesh[LEFT_EYE]!, mesh[RIGHT_EYE]!];
  const [eyesX, eyesY] = [(leftX + rightX) / 2, (leftY + rightY) / 2];
  const [downX, downY] = [mesh[CHIN]![0] - eyesX, mesh[CHIN]![1] - eyesY];
  const [noseX, noseY] = [mesh[NOSE_TIP]![0] - eyesX, mesh[NOSE_TIP]![1] - eyesY];
  return (noseX * downX + noseY * downY) / (downX ** 2 + downY ** 2);
}
