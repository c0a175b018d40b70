import { camera } from '@/device/camera';
import { findFace } from './findFace';

/** In the picture's pixels. A head that is held still moves by about two. */
const NOD = 30;
/** After fewer looks at the face nobody can tell. */
const ENOUGH_LOOKS = 6;

/** Follows the face before the camera, to tell whether it nods as a living one does. */
export class FaceScan {
  private noses: number[] = [];
  private ended = false;

  async follow(stream: MediaStream): Promise<void> {
    const frames = camera.frames(stream);
    while (!this.ended) {
      const { value: frame } = await frames.read();
      if (!frame) return;
      const face = await findFace(frame);
      if (face) this.noses.push(face.noseBase);
    }
    await frames.cancel();
  }

  /** From here on it counts. Whoever follows earlier has the models there by then. */
  begin(): void {
    this.noses = [];
  }

  end(): void {
    this.ended = true;
  }

  get isAlive(): boolean {
    if (this.noses.length < ENOUGH_LOOKS) return true;
    return Math.max(...this.noses) - Math.min(...this.noses) > NOD;
  }
}
