import { findFace } from './findFace';

/** Saving a profile doesn't wait longer than this for the face detection. */
const TIMEOUT_MS = 1500;

/**
 * The face detection in a new avatar. It starts when the user picks the picture, and may still be running
 * when they save it.
 */
export interface FaceCheck {
  /**
   * Resolves to whether the picture shows a face, or to false after a timeout. Call this when the picture is
   * saved.
   */
  waitForFace(): Promise<boolean>;
  /**
   * Whether a face was found after `waitForFace` timed out. False if another picture has been saved since.
   */
  wasFoundLate(): Promise<boolean>;
}

/** The face detection in the picture that was saved last. */
let latestSavedCheck: Promise<boolean> | undefined;

/** Starts to look for a face with both eyes and the nose. Call this as soon as the user picks a picture. */
export function checkAvatarFace(file: Blob): FaceCheck {
  const detect = () => createImageBitmap(file).then(findFace);
  // Try twice, because the download of the models can fail.
  const check = detect()
    .catch(detect)
    .then(
      (face) => face?.hasEyesAndNose ?? false,
      () => false,
    );
  let wasFoundInTime = false;
  return {
    async waitForFace() {
      latestSavedCheck = check;
      const timeout = new Promise<false>((resolve) => setTimeout(resolve, TIMEOUT_MS, false));
      wasFoundInTime = await Promise.race([check, timeout]);
      return wasFoundInTime;
    },
    async wasFoundLate() {
      return (await check) && !wasFoundInTime && latestSavedCheck === check;
    },
  };
}
