import { makeAutoObservable } from 'mobx';

/** What posts and chats take, in seconds. */
export const MAX_CLIP_SECONDS = 30;
const MIN_CLIP_SECONDS = 1;

/** In seconds. */
export interface VideoPart {
  start: number;
  end: number;
}

/** A part of a video between two handles, in seconds. A handle that would take it too far pulls the other along. */
export class Clip {
  start: number;
  end: number;

  /** Begins with what was taken before, or with as much as goes. */
  constructor(
    readonly duration: number,
    { start, end }: VideoPart = { start: 0, end: Math.min(duration, MAX_CLIP_SECONDS) },
  ) {
    this.start = start;
    this.end = end;
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  setStart(time: number): void {
    this.start = clamp(time, 0, this.end - MIN_CLIP_SECONDS);
    this.end = Math.min(this.end, this.start + MAX_CLIP_SECONDS);
  }

  setEnd(time: number): void {
    this.end = clamp(time, this.start + MIN_CLIP_SECONDS, this.duration);
    this.start = Math.max(this.start, this.end - MAX_CLIP_SECONDS);
  }

  /** A player rounds the time that it is sent to. */
  holds(time: number): boolean {
    return time > this.start - 0.01 && time < this.end;
  }
}

const clamp = (value: number, least: number, most: number) => Math.max(Math.min(value, most), least);
