import * as faceApi from '@vladmandic/face-api';
import landmarkWeights from '@vladmandic/face-api/model/face_landmark_68_model.bin?url';
import landmarkManifest from '@vladmandic/face-api/model/face_landmark_68_model-weights_manifest.json';
import detectorWeights from '@vladmandic/face-api/model/tiny_face_detector_model.bin?url';
import detectorManifest from '@vladmandic/face-api/model/tiny_face_detector_model-weights_manifest.json';

/**
 * Finds faces in pictures, on the phone itself. This file brings more than a megabyte of code and models with it:
 * import it only when there is a picture to look at.
 */
const ready = Promise.all([
  load(faceApi.nets.tinyFaceDetector, detectorManifest, detectorWeights),
  load(faceApi.nets.faceLandmark68Net, landmarkManifest, landmarkWeights),
]);

const options = new faceApi.TinyFaceDetectorOptions({ inputSize: 512, scoreThreshold: 0.5 });

/** The landmarks of the clearest face, if there is any. */
export async function findFace(picture: HTMLCanvasElement): Promise<faceApi.FaceLandmarks68 | undefined> {
  await ready;
  return (await faceApi.detectSingleFace(picture, options).withFaceLandmarks())?.landmarks;
}

/** The models' files carry the build's names, so that browsers may keep them for ever. */
async function load(
  net: { loadFromWeightMap(weights: faceApi.tf.NamedTensorMap): void },
  manifest: object[],
  address: string,
): Promise<void> {
  const files = manifest.map((group) => ({ ...group, paths: [address] }));
  net.loadFromWeightMap(await faceApi.tf.io.loadWeights(files as faceApi.tf.io.WeightsManifestConfig));
}
