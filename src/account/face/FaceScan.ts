import { camera } from '@/device/camera';
import { findFace } from './findFace';

/**
 * A nose stands out from its face: it sinks towards the chin and rises again by a seventh of the way when somebody
 * nods. In a picture it keeps its place, however that is moved; tilted far, it seems to go by a twentieth.
 */
const NOD = 0.06;
/** Of the looks at either end: the model errs now and then. */
const OUTLIERS = 0.05;
/** After fewer looks nobody can tell: a slow phone takes longer for them. */
const ENOUGH_LOOKS = 6;

/** Follows the face before the camera, to tell whether it nods as a living one does. */
export class FaceScan {
  private looks = 0;
  private noses: number[] = [];
  private hasBegun = false;
  private ended = false;

  async follow(stream: MediaStream): Promise<void> {
    const frames = camera.frames(stream);
    while (!this.ended || this.looks < ENOUGH_LOOKS) {
      const { value: frame } = await frames.read();
      if (!frame) return;
      const face = await findFace(frame).catch((error) => {
        if (this.hasBegun) throw error;
        // A model that the line has lost is fetched again with the next look.
      });
      this.looks++;
      if (face) this.noses.push(face.nose);
    }
    await frames.cancel();
  }

  /** From here on it counts. Whoever follows earlier has the models there by then. */
  begin(): void {
    this.hasBegun = true;
    this.looks = 0;
    this.noses = [];
  }

  end(): void {
    this.ended = true;
  }

  get isAlive(): boolean {
    // A photo that is held up for a moment only would be looked at too few times.
    if (this.noses.length < this.looks / 2) return false;
    const noses = this.noses.toSorted((one, other) => one - other);
    const outliers = Math.floor(noses.length * OUTLIERS);
    return noses.at(-1 - outliers)! - noses[outliers]! > NOD;
  }
}
