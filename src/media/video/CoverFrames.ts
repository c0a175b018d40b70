import { makeAutoObservable, runInAction } from 'mobx';
import { readVideoFrames } from '@/device/videos/videos';
import { frameAt, frameTimes } from './frameStrip';

const FRAME_WIDTH = 750;

/** The frames from which the user chooses a video's cover. They are decoded one after the other. */
export class CoverFrames {
  decoded: readonly Blob[] = [];
  /** The number of frames in the strip, including those that aren't decoded yet. */
  count = 0;
  selectedIndex = 0;

  constructor() {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** Undefined if the phone hasn't decoded the frame. */
  get selected(): Blob | undefined {
    return this.decoded[this.selectedIndex];
  }

  /** True until the first frame is decoded, or until decoding has failed. */
  get isLoading(): boolean {
    return this.decoded.length === 0 && this.count > 0;
  }

  /** Rejects if the phone can't decode the video. `duration` is in seconds. */
  async load(file: Blob, duration: number, signal: AbortSignal): Promise<void> {
    const times = frameTimes(duration);
    this.count = times.length;
    try {
      await readVideoFrames({ file, times, width: FRAME_WIDTH }, this.add, signal);
    } finally {
      // Remove the places of frames that couldn't be decoded.
      runInAction(() => {
        this.count = this.decoded.length;
      });
    }
  }

  /** Selects the frame at a position on the strip. `x` is in units of 1/375 of the screen width. */
  selectAt(x: number): void {
    const index = frameAt(x, this.count, this.selectedIndex);
    if (index !== undefined && index < this.decoded.length) this.selectedIndex = index;
  }

  private add(frame: Blob): void {
    this.decoded = [...this.decoded, frame];
  }
}
