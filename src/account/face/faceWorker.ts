import Human from '@vladmandic/human';
import { downloadAppFile } from '@/device/fileTransfers';
import { handleTasks } from '@/device/workers';
import { describeFace } from './describeFace';
import type { Face } from './Face';

// Detects faces. The library and its models are larger than the whole app, so they load only when needed.

const files: Record<string, string> = import.meta.glob(
  [
    '../../../node_modules/@vladmandic/human/models/{blazeface,facemesh}.{json,bin}',
    '../../../node_modules/@tensorflow/tfjs-backend-wasm/dist/*.wasm',
  ],
  { query: '?url', import: 'default', eager: true, exhaustive: true },
);
const urlsByFileName = new Map(Object.entries(files).map(([path, url]) => [fileNameOf(path), url]));
const IDLE_TIMEOUT_MS = 15_000;
/** A second face that is narrower than this share of the picture belongs to a person in the background. */
const BACKGROUND_FACE_WIDTH = 0.25;
/** Larger pictures are scaled down before the detection, so that their longer side has this many pixels. */
const MAX_SIDE = 640;

// The library requests its files by their original names, but the build renames them. This replacement of the
// worker's `fetch` translates the names. It never interrupts a slow download, only one that has stalled, so
// that the next detection starts it again.
self.fetch = async (request) => {
  const url = String(request instanceof Request ? request.url : request);
  return new Response(await downloadAppFile(urlsByFileName.get(fileNameOf(url)) ?? url, IDLE_TIMEOUT_MS));
};

function fileNameOf(path: string): string {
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
  if (!first) return undefined;
  const [, , secondWidth = 0] = second?.boxRaw ?? [];
  return describeFace(first, secondWidth < BACKGROUND_FACE_WIDTH);
});

function pixelsOf(picture: ImageBitmap | VideoFrame): ImageData {
  const isVideoFrame = 'displayWidth' in picture;
  const width = isVideoFrame ? picture.displayWidth : picture.width;
  const height = isVideoFrame ? picture.displayHeight : picture.height;
  const scale = Math.min(1, MAX_SIDE / Math.max(width, height));
  const canvas = new OffscreenCanvas(Math.round(width * scale), Math.round(height * scale));
  const context = canvas.getContext('2d', { willReadFrequently: true })!;
  context.drawImage(picture, 0, 0, canvas.width, canvas.height);
  picture.close();
  return context.getImageData(0, 0, canvas.width, canvas.height);
}
