import { makeAutoObservable } from 'mobx';

/** What posts and chats take, in seconds. */
export const LONGEST_CLIP = 30;
const SHORTEST_CLIP = 1;

/** A part of a video between two handles, in seconds. A handle that would take it too far pulls the other along. */
export class Clip {
  start = 0;
  end: number;

  constructor(readonly duration: number) {
    this.end = Math.min(duration, LONGEST_CLIP);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  setStart(time: number): void {
    this.start = clamp(time, 0, this.end - SHORTEST_CLIP);
    this.end = Math.min(this.end, this.start + LONGEST_CLIP);
  }

  setEnd(time: number): void {
    this.end = clamp(time, this.start + SHORTEST_CLIP, this.duration);
    this.start = Math.max(this.start, this.end - LONGEST_CLIP);
  }

  /** A player rounds the time that it is sent to. */
  holds(time: number): boolean {
    return time > this.start - 0.01 && time < this.end;
  }
}

const clamp = (value: number, least: number, most: number) => Math.max(Math.min(value, most), least);
