import { makeAutoObservable } from 'mobx';
import type { Bounds } from '@/device/pictures/compressToSize';
import type { Area } from '@/device/pictures/pictureWorker';

const MAX_ZOOM = 5;

/**
 * The crop frame and the picture behind it. The user moves and zooms the picture, which always fills the
 * frame. All lengths are relative to the frame's width, so that they don't depend on the screen's size.
 */
export class CropFrame {
  /** The offset of the picture's center from the frame's center. */
  x = 0;
  y = 0;
  /** At 1, the picture just fills the frame. */
  zoom = 1;

  constructor(
    private readonly picture: Bounds,
    /** The frame's height, relative to its width. */
    private readonly height: number,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** The size at which the picture is drawn. */
  get size(): Bounds {
    const { width, height } = this.picture;
    return { width: width * this.scale, height: height * this.scale };
  }

  /** Moves the picture by this distance. */
  move(x: number, y: number): void {
    this.moveTo(this.x + x, this.y + y);
  }

  /** Zooms around the given point, which stays in its place. The frame's center is at 0, 0. */
  zoomBy(factor: number, x = 0, y = 0): void {
    const zoom = clamp(this.zoom * factor, 1, MAX_ZOOM);
    const growth = zoom / this.zoom;
    this.zoom = zoom;
    this.moveTo(x + (this.x - x) * growth, y + (this.y - y) * growth);
  }

  /** The part of the picture within the frame, in the picture's pixels. */
  get area(): Area {
    const width = Math.round(1 / this.scale);
    const height = Math.round(this.height / this.scale);
    const x = Math.round((this.picture.width - width) / 2 - this.x / this.scale);
    const y = Math.round((this.picture.height - height) / 2 - this.y / this.scale);
    return {
      x: clamp(x, 0, this.picture.width - width),
      y: clamp(y, 0, this.picture.height - height),
      width,
      height,
    };
  }

  /** The size of one pixel of the picture, relative to the frame's width. */
  private get scale(): number {
    return Math.max(1 / this.picture.width, this.height / this.picture.height) * this.zoom;
  }

  private moveTo(x: number, y: number): void {
    const maxOffset = { x: (this.size.width - 1) / 2, y: (this.size.height - this.height) / 2 };
    this.x = clamp(x, -maxOffset.x, maxOffset.x);
    this.y = clamp(y, -maxOffset.y, maxOffset.y);
  }
}

const clamp = (value: number, min: number, max: number) => Math.min(Math.max(value, min), max);
