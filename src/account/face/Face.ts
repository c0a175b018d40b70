export interface Face {
  hasEyesAndNose: boolean;
  /** The whole face is visible and faces the camera, and nobody else is in the picture. */
  isComplete: boolean;
  /** The position of the nose tip between the eyes (0) and the chin (1). */
  nosePosition: number;
}
