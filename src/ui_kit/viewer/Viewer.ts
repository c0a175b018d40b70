import { makeAutoObservable } from 'mobx';
import { clamp } from '../gestures/clamp';
import type { Playback } from '../video/Playback';

export interface ViewerItem {
  /** The picture or video: a URL, a path in the object store, or a path on the phone. */
  url: string;
  /** The URL from which to load the picture or video if its file has been deleted from the phone. */
  origin?: string;
  /** The picture in full size. `url` is shown while it loads. */
  fullSizeUrl?: string;
  /** The first frame of a video. */
  cover?: string;
  isVideo?: boolean;
  /** For a file that the server has deleted: shows it only if the phone has a copy. */
  fromCacheOnly?: boolean;
}

/** The animations that the view performs. */
export interface ViewerMotion {
  turn(step: 1 | -1): void;
  close(): Promise<void>;
}

/** The state of the full-screen viewer for pictures and videos. */
export class Viewer<Item extends ViewerItem = ViewerItem> {
  isClosing = false;
  /** Whether the opening animation has started. */
  wasOpened = false;
  /** Set by the view while it is rendered. */
  motion?: ViewerMotion;
  /** Controls the current item if it is a video. */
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

  setPlayback(playback: Playback): void {
    this.playback = playback;
  }

  show(index: number): void {
    this.index = clamp(index, 0, this.items.length - 1);
  }

  /** Resolves when the closing animation has ended. */
  async close(): Promise<void> {
    if (this.isClosing) return;
    this.isClosing = true;
    await this.motion?.close();
    this.closeLayer();
  }
}
