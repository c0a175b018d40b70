import { makeAutoObservable } from 'mobx';
import type { VideoPart } from '@/device/videos/videos';

export const MAX_CLIP_SECONDS = 30;
const MIN_CLIP_SECONDS = 1;

/**
 * The part of a video that the user selects. All times are in seconds. If the clip gets too long when one end
 * moves, the other end follows.
 */
export class Clip {
  start: number;
  end: number;

  /** By default, the clip starts at the beginning and is as long as possible. */
  constructor(
    readonly videoDuration: number,
    { start, end }: VideoPart = { start: 0, end: Math.min(videoDuration, MAX_CLIP_SECONDS) },
  ) {
    this.start = start;
    this.end = end;
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get duration(): number {
    return this.end - this.start;
  }

  setStart(time: number): void {
    this.start = clamp(time, 0, this.end - MIN_CLIP_SECONDS);
    this.end = Math.min(this.end, this.start + MAX_CLIP_SECONDS);
  }

  setEnd(time: number): void {
    this.end = clamp(time, this.start + MIN_CLIP_SECONDS, this.videoDuration);
    this.start = Math.max(this.start, this.end - MAX_CLIP_SECONDS);
  }

  contains(time: number): boolean {
    // Video players round the target of a seek, so the time can be slightly before the start.
    return time > this.start - 0.01 && time < this.end;
  }
}

const clamp = (value: number, min: number, max: number) => Math.max(Math.min(value, max), min);
