export interface Face {
  hasEyesAndNose: boolean;
  /** The face is completely visible and turned to the camera, and the picture shows nobody else. */
  isComplete: boolean;
  /** The position of the nose tip between the eyes (0) and the chin (1). */
  nosePosition: number;
}
