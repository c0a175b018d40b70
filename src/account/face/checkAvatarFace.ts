import { findFace } from './findFace';

/** The maximum time that saving a profile waits for the face detection. */
const TIMEOUT_MS = 1500;

/**
 * Detects whether a new avatar shows a face. The detection starts when the user picks the picture, and may
 * still be running when they save the profile.
 */
export interface FaceCheck {
  /**
   * Resolves to true if the picture shows a face. Resolves to false if it shows none, or after a timeout.
   * Call this when the user saves the picture.
   */
  waitForFace(): Promise<boolean>;
  /**
   * Whether a face was found after `waitForFace` timed out. False if another picture has been saved since.
   */
  wasFoundLate(): Promise<boolean>;
}

/** The face detection for the avatar that was saved last. */
let latestSavedCheck: Promise<boolean> | undefined;

/**
 * Starts to look for a face in a new avatar. Call this as soon as the user picks the picture, because the
 * detection takes a while.
 */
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
