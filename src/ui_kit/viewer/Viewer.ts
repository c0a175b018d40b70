import { makeAutoObservable } from 'mobx';
import type { Playback } from '../video/Playback';

export interface ViewerItem {
  /** The picture or video: a web address, a path in the object store, or a path on the phone. */
  url: string;
  /** The source of a file on the phone that may have been deleted there. */
  origin?: string;
  /** The picture in full size. `url` is shown while it loads. */
  fullSizeUrl?: string;
  /** The first frame of a video. */
  cover?: string;
  isVideo?: boolean;
  /** The server no longer has the file. */
  fromCacheOnly?: boolean;
}

/** The animations of the viewer's view. */
export interface ViewerMotion {
  turn(step: 1 | -1): void;
  close(): Promise<void>;
}

/** The state of the full-screen viewer for pictures and videos. */
export class Viewer<Item extends ViewerItem = ViewerItem> {
  isClosing = false;
  /** The opening animation has started. */
  wasOpened = false;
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
    this.index = Math.min(Math.max(index, 0), this.items.length - 1);
  }

  /** Resolves when the closing animation has ended. */
  async close(): Promise<void> {
    if (this.isClosing) return;
    this.isClosing = true;
    await this.motion?.close();
    this.closeLayer();
  }
}
