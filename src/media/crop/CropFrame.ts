import { makeAutoObservable } from 'mobx';
import type { Bounds } from '@/device/pictures/compressToSize';

const MAX_ZOOM = 5;

/**
 * A frame, and a picture behind it that the user moves and enlarges; it always fills the frame. Lengths are shares
 * of the frame's width, so that no screen's size matters.
 */
export class CropFrame {
  /** Where the picture's middle lies, seen from the frame's. */
  x = 0;
  y = 0;
  /** 1: the picture is as small as it may be. */
  zoom = 1;

  constructor(
    private readonly picture: Bounds,
    /** Height by width. */
    private readonly ratio: number,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** The width and height in which the picture is drawn. */
  get size(): Bounds {
    const { width, height } = this.picture;
    return { width: width * this.scale, height: height * this.scale };
  }

  move(x: number, y: number): void {
    this.place(this.x + x, this.y + y);
  }

  /** Enlarges the picture around a point, which stays where it is. */
  zoomBy(factor: number, x = 0, y = 0): void {
    const zoom = clamp(this.zoom * factor, 1, MAX_ZOOM);
    const growth = zoom / this.zoom;
    this.zoom = zoom;
    this.place(x + (this.x - x) * growth, y + (this.y - y) * growth);
  }

  /** What the frame shows, in the picture's pixels. */
  get area() {
    const width = Math.round(1 / this.scale);
    const height = Math.round(this.ratio / this.scale);
    const start = (length: number, offset: number, size: number) =>
      clamp(Math.round((length - size) / 2 - offset / this.scale), 0, length - size);
    return {
      x: start(this.picture.width, this.x, width),
      y: start(this.picture.height, this.y, height),
      width,
      height,
    };
  }

  private get scale(): number {
    return Math.max(1 / this.picture.width, this.ratio / this.picture.height) * this.zoom;
  }

  private place(x: number, y: number): void {
    const beyond = { x: (this.size.width - 1) / 2, y: (this.size.height - this.ratio) / 2 };
    this.x = clamp(x, -beyond.x, beyond.x);
    this.y = clamp(y, -beyond.y, beyond.y);
  }
}

const clamp = (value: number, least: number, most: number) => Math.min(Math.max(value, least), most);
