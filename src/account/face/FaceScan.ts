import { camera } from '@/device/camera';
import { findFace } from './findFace';

/**
 * The minimum change of `Face.nosePosition` that counts as a nod. A nod changes the position by about 0.14,
 * because the nose sticks out of the face. In a photo, the position changes by 0.05 at most, even if the
 * photo is tilted.
 */
const MIN_NOD = 0.06;
/**
 * The model sometimes misplaces the nose, so this share of the lowest and of the highest positions is
 * ignored.
 */
const OUTLIERS = 0.05;
/**
 * The minimum number of frames for detecting a nod. On slow phones, `track` continues after `end` until it
 * has processed this many.
 */
const MIN_FRAMES = 6;
/** The system can mute the camera, for example during a call. A muted camera delivers no frames. */
const FRAME_TIMEOUT_MS = 5000;

/**
 * Tracks the face in front of the camera and checks that the face nods, which a photo can't do.
 *
 * Start `track` early, because the first frames load models whose first download has failed. Call
 * `startMeasuring` when the user should nod, and `end` afterwards. Read `hasNodded` when `track` has resolved.
 */
export class FaceScan {
  private frameCount = 0;
  private nosePositions: number[] = [];
  private isMeasuring = false;
  private hasEnded = false;

  async track(stream: MediaStream): Promise<void> {
    const frames = camera.frames(stream);
    try {
      while (!this.hasEnded || this.frameCount < MIN_FRAMES) {
        const timeout = setTimeout(() => void frames.cancel(), FRAME_TIMEOUT_MS);
        const { value: frame } = await frames.read().finally(() => clearTimeout(timeout));
        if (!frame) return;
        await this.scanFrame(frame);
      }
    } finally {
      await frames.cancel();
    }
  }

  private async scanFrame(frame: VideoFrame | ImageBitmap): Promise<void> {
    const face = await findFace(frame).catch((error) => {
      // Ignore errors before the measurement. They can mean that the models couldn't be downloaded, and the
      // next frame starts another download.
      if (this.isMeasuring) throw error;
    });
    this.frameCount++;
    if (face) this.nosePositions.push(face.nosePosition);
  }

  /** Discards the previous frames, which only served to load and warm up the models. */
  startMeasuring(): void {
    this.isMeasuring = true;
    this.frameCount = 0;
    this.nosePositions = [];
  }

  end(): void {
    this.hasEnded = true;
  }

  get hasNodded(): boolean {
    // If the face is missing from most frames, somebody may have held up a photo for a moment.
    if (this.nosePositions.length < this.frameCount / 2) return false;
    const positions = this.nosePositions.toSorted((a, b) => a - b);
    const outliers = Math.floor(positions.length * OUTLIERS);
    const lowest = positions[outliers] ?? 0;
    const highest = positions.at(-1 - outliers) ?? 0;
    return highest - lowest > MIN_NOD;
  }
}
