import { camera } from '@/device/camera';
import { findFace } from './findFace';

/**
 * The minimum change of `Face.nosePosition` that counts as a nod. When a person nods, it changes by about
 * 0.14, because the nose sticks out of the face. In a photo, it changes by 0.05 at most, even if the photo is
 * tilted.
 */
const MIN_NOD = 0.06;
/**
 * The model sometimes misplaces the nose, so this share of the lowest and of the highest positions is
 * ignored.
 */
const OUTLIERS = 0.05;
/** Fewer frames can't show a nod. A slow phone continues after `end` until it has processed this many. */
const MIN_FRAMES = 6;

/** Tracks the face in front of the camera and checks that it nods, which a photo can't. */
export class FaceScan {
  private frameCount = 0;
  private nosePositions: number[] = [];
  private isMeasuring = false;
  private hasEnded = false;

  async track(stream: MediaStream): Promise<void> {
    const frames = camera.frames(stream);
    while (!this.hasEnded || this.frameCount < MIN_FRAMES) {
      const { value: frame } = await frames.read();
      if (!frame) return;
      const face = await findFace(frame).catch((error) => {
        // Before the measurement, errors are ignored: if the models couldn't be downloaded, the next frame
        // tries again.
        if (this.isMeasuring) throw error;
      });
      this.frameCount++;
      if (face) this.nosePositions.push(face.nosePosition);
    }
    await frames.cancel();
  }

  /** Discards all earlier frames. They only served to load the models before the measurement starts. */
  startMeasuring(): void {
    this.isMeasuring = true;
    this.frameCount = 0;
    this.nosePositions = [];
  }

  end(): void {
    this.hasEnded = true;
  }

  get hasNodded(): boolean {
    // A photo may be held up only briefly. Its face is then missing from most frames.
    if (this.nosePositions.length < this.frameCount / 2) return false;
    const positions = this.nosePositions.toSorted((a, b) => a - b);
    const outliers = Math.floor(positions.length * OUTLIERS);
    return positions.at(-1 - outliers)! - positions[outliers]! > MIN_NOD;
  }
}
