import Human, { type FaceResult } from '@vladmandic/human';
import { doWork } from '@/device/workers';
import type { Face } from './Face';

/*
 * Looks for a face in pictures, beside the app: its code and models are larger than the app itself, and nothing
 * else needs them.
 */

/** The build gives these files other names; the library asks for them by the old ones. */
const files: Record<string, string> = import.meta.glob(
  [
    '../../../node_modules/@vladmandic/human/models/{blazeface,facemesh}.{json,bin}',
    '../../../node_modules/@tensorflow/tfjs-backend-wasm/dist/*.wasm',
  ],
  { query: '?url', import: 'default', eager: true, exhaustive: true },
);
const byName = new Map(Object.entries(files).map(([path, address]) => [nameOf(path), address]));
const LONGEST_DOWNLOAD = 30_000;
const plainFetch = self.fetch;
self.fetch = (request, options) => {
  const address = String(request instanceof Request ? request.url : request);
  // A stalled download fails, and whoever looks for a face next begins anew.
  const signal = AbortSignal.timeout(LONGEST_DOWNLOAD);
  return plainFetch(byName.get(nameOf(address)) ?? address, { ...options, signal });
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

doWork(async (picture: ImageBitmap | VideoFrame): Promise<Face | undefined> => {
  const { face } = await human.detect(pixelsOf(picture));
  const [first, other] = face;
  return first && describe(first, other === undefined || other.boxRaw[2] < BYSTANDER);
});

/** Of the picture's width: whoever is smaller only stands in the background. */
const BYSTANDER = 0.25;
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

/** Points of the mesh. */
const NOSE_TIP = 1;
const LEFT_EYE = 33;
const RIGHT_EYE = 263;
const CHIN = 152;

/** The model places every point, hidden ones too: on a face turned away the nose lies beyond an eye. */
function describe({ mesh, meshRaw }: FaceResult, isAlone: boolean): Face {
  const across = (point: number) => mesh[point]![0];
  const [left, nose, right] = [across(LEFT_EYE), across(NOSE_TIP), across(RIGHT_EYE)];
  const share = (nose - left) / (right - left);
  return {
    hasEyesAndNose: right > left && share > 0 && share < 1,
    isComplete:
      isAlone &&
      share > 0.1 &&
      share < 0.9 &&
      meshRaw.every(([x, y]) => x >= 0 && x <= 1 && y >= 0 && y <= 1),
    nose: noseOf(mesh),
  };
}

function noseOf(mesh: FaceResult['mesh']): number {
  const [[leftX, leftY], [rightX, rightY]] = [mesh[LEFT_EYE]!, mesh[RIGHT_EYE]!];
  const [eyesX, eyesY] = [(leftX + rightX) / 2, (leftY + rightY) / 2];
  const [downX, downY] = [mesh[CHIN]![0] - eyesX, mesh[CHIN]![1] - eyesY];
  const [noseX, noseY] = [mesh[NOSE_TIP]![0] - eyesX, mesh[NOSE_TIP]![1] - eyesY];
  return (noseX * downX + noseY * downY) / (downX ** 2 + downY ** 2);
}
