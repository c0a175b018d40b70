import { makeAutoObservable, when } from 'mobx';
import { clamp } from '../gestures/clamp';
import type { Playback } from '../video/Playback';

export interface ViewerItem {
  /** A URL, the path of a file on the phone, or the object key of an upload. */
  url: string;
  /** The item's location on the server, used if `url` is a file that was deleted from the phone. */
  webReference?: string;
  /** The picture in full size. `url` is shown while it loads. */
  fullSizeUrl?: string;
  /** The first frame of a video. */
  cover?: string;
  isVideo?: boolean;
  /** Shows the item only if the phone has a copy. Set for files that the server has deleted. */
  fromCacheOnly?: boolean;
}

/**
 * The state of the full-screen viewer for pictures and videos. `ViewerStage` observes `phase` and runs the
 * opening and closing animations.
 */
export class Viewer<Item extends ViewerItem = ViewerItem> {
  phase: 'new' | 'open' | 'closing' | 'closed' = 'new';
  /** Controls the current video. Stays set when the user turns from a video to a photo. */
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

  get isClosing(): boolean {
    return this.phase === 'closing' || this.phase === 'closed';
  }

  setPlayback(playback: Playback): void {
    this.playback = playback;
  }

  show(index: number): void {
    this.index = clamp(index, 0, this.items.length - 1);
  }

  /** Starts the closing animation. Resolves when the viewer is closed. */
  async close(): Promise<void> {
    if (!this.isClosing) this.phase = 'closing';
    await when(() => this.phase === 'closed');
  }

  onOpeningStarted(): void {
    this.phase = 'open';
  }

  onClosingEnded(): void {
    this.phase = 'closed';
    this.closeLayer();
  }
}
