/** What the app needs to know about a face in a picture. */
export interface Face {
  /** Both eyes and the nose are visible. */
  hasEyesAndNose: boolean;
  /** The picture shows this whole face, turned to the camera, and nobody else's. */
  isComplete: boolean;
  /** The position of the nose tip between the eyes (0) and the chin (1). */
  nosePosition: number;
}
