/** A face in a picture, as far as the app looks at it. */
export interface Face {
  /** Both eyes and the nose can be seen. */
  hasEyesAndNose: boolean;
  /** All of it is in the picture, alone, and turned to the camera: outline, eyes, nose, mouth, cheeks and ears. */
  isComplete: boolean;
  /** Where the tip of the nose is on the way from the eyes to the chin, from 0 to 1. */
  nose: number;
}
