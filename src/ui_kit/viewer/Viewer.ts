import { makeAutoObservable } from 'mobx';
import type { Playback } from '../video/Playback';

/** A picture or video however it is named: by its web address, its object path, or its path on the phone. */
export interface ViewerItem {
  url: string;
  /** Where a file comes from that may have left the phone. */
  origin?: string;
  /** The picture in its full size; `url` shows until it is there. */
  full?: string;
  /** `url` is a video, and this the picture that it begins with. */
  cover?: string;
  isVideo?: boolean;
  /** Nothing of it is fetched from the web any more. */
  fromCacheOnly?: boolean;
}

export interface ViewerMotion {
  /** Moves to the item beside the one that shows. */
  turn(step: 1 | -1): void;
  leave(): Promise<void>;
}

/** Pictures and videos that fill the screen one at a time. */
export class Viewer<Item extends ViewerItem = ViewerItem> {
  isLeaving = false;
  /** It has grown out of its place. */
  hasArrived = false;
  motion?: ViewerMotion;
  /** Of the video that shows, if it is one. */
  playback?: Playback = undefined;

  constructor(
    readonly items: readonly Item[],
    public index: number,
    private readonly closeLayer: () => void,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get item(): Item {
    return this.items[this.index]!;
  }

  /** The video that shows now can be steered. */
  steer(playback: Playback): void {
    this.playback = playback;
  }

  show(index: number): void {
    this.index = Math.min(Math.max(index, 0), this.items.length - 1);
  }

  /** The picture goes back to where it came from, and the page beneath is there again. */
  async close(): Promise<void> {
    if (this.isLeaving) return;
    this.isLeaving = true;
    await this.motion?.leave();
    this.closeLayer();
  }
}
