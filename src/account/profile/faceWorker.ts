import * as faceApi from '@vladmandic/face-api';
import landmarkWeights from '@vladmandic/face-api/model/face_landmark_68_model.bin?url';
import landmarkManifest from '@vladmandic/face-api/model/face_landmark_68_model-weights_manifest.json';
import detectorWeights from '@vladmandic/face-api/model/tiny_face_detector_model.bin?url';
import detectorManifest from '@vladmandic/face-api/model/tiny_face_detector_model-weights_manifest.json';
import { doWork } from '@/device/workers';

/*
 * Looks for a face in one picture, beside the app: it takes a second or two of hard work, and more than a megabyte
 * of code and models that nothing else needs.
 */

const { tf } = faceApi;
const SIZE = 416;
const options = new faceApi.TinyFaceDetectorOptions({ inputSize: SIZE, scoreThreshold: 0.5 });

doWork(showsFace);

async function showsFace(picture: ImageBitmap): Promise<boolean> {
  // The library asks for a page's classes, though it gets by without them when it is given numbers.
  faceApi.env.setEnv({ Canvas: OffscreenCanvas, Image: ImageBitmap, Video: ImageBitmap } as never);
  // For a single picture, preparing the graphics chip takes longer than the work itself.
  await (tf as unknown as { setBackend(name: string): Promise<boolean> }).setBackend('cpu');
  await load(faceApi.nets.tinyFaceDetector, detectorManifest, detectorWeights);
  await load(faceApi.nets.faceLandmark68Net, landmarkManifest, landmarkWeights);
  const found = await faceApi.detectSingleFace(pixelsOf(picture), options).withFaceLandmarks();
  return found !== undefined && hasEyesAndNose(found.landmarks);
}

/** The model places every landmark, hidden ones too: on a face turned away the nose lies beyond an eye. */
function hasEyesAndNose(face: faceApi.FaceLandmarks68): boolean {
  const middle = (points: faceApi.Point[]) => points.reduce((sum, { x }) => sum + x, 0) / points.length;
  const nose = middle(face.getNose());
  return middle(face.getLeftEye()) < nose && nose < middle(face.getRightEye());
}

function pixelsOf(picture: ImageBitmap): faceApi.tf.Tensor3D {
  const scale = SIZE / Math.max(picture.width, picture.height);
  const [width, height] = [Math.round(picture.width * scale), Math.round(picture.height * scale)];
  const context = new OffscreenCanvas(width, height).getContext('2d')!;
  context.drawImage(picture, 0, 0, width, height);
  return tf.browser.fromPixels(context.getImageData(0, 0, width, height));
}

interface Net {
  loadFromWeightMap(weights: faceApi.tf.NamedTensorMap): void;
}

async function load(net: Net, manifest: { weights: object[] }[], address: string): Promise<void> {
  const weights = await (await fetch(address)).arrayBuffer();
  const entries = manifest.flatMap((group) => group.weights) as faceApi.tf.io.WeightsManifestEntry[];
  net.loadFromWeightMap(tf.io.decodeWeights(weights, entries));
}
