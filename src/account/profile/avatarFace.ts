/** Whether a picture shows a face as others would know it again: both eyes and the nose can be seen. */
export async function checkAvatarFace(picture: Blob): Promise<boolean> {
  try {
    const { findFace } = await import('./faceDetector');
    const face = await findFace(await draw(picture));
    return face !== undefined && hasEyesAndNose(face);
  } catch {
    // Nobody is kept from an avatar: it only counts as one without a face.
    return false;
  }
}

interface Face {
  getLeftEye(): { x: number }[];
  getRightEye(): { x: number }[];
  getNose(): { x: number }[];
}

/** The model places every landmark, also hidden ones: on a face turned away the nose lies beyond an eye. */
function hasEyesAndNose(face: Face): boolean {
  const [left, nose, right] = [face.getLeftEye(), face.getNose(), face.getRightEye()].map(middle);
  return left! < nose! && nose! < right!;
}

const middle = (points: { x: number }[]) => points.reduce((sum, { x }) => sum + x, 0) / points.length;

async function draw(picture: Blob): Promise<HTMLCanvasElement> {
  const image = await createImageBitmap(picture);
  const canvas = document.createElement('canvas');
  canvas.width = image.width;
  canvas.height = image.height;
  canvas.getContext('2d')!.drawImage(image, 0, 0);
  image.close();
  return canvas;
}
