import { type MapCamera, TILE_SIZE } from './MapCamera';
import type { WorldPoint } from './mercator';

/** Browsers position tiles inaccurately if they are more than this many tiles away from the origin. */
const MAX_TILE_OFFSET = 4096;

/** `x` and `y` count the tiles of a zoom level from the upper left corner of the world. */
export interface Tile {
  key: string;
  x: number;
  y: number;
}

/** The first and last tile in each direction. `left` and `right` can be beyond the edges of the world. */
interface TileRange {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

const NO_TILES: TileRange = { left: 0, right: -1, top: 0, bottom: -1 };

/**
 * The tiles of one zoom level. They share one element, so that the browser can move and scale them together.
 * `TileLayer` loads the images of `missingTiles` and passes them to `show`.
 */
export class TileLevel {
  readonly element = document.createElement('div');
  /** The tiles in view, starting with those in the middle. */
  private visibleTiles: Tile[] = [];
  private readonly shownImages = new Map<string, HTMLElement>();
  private visibleRange: TileRange = NO_TILES;

  /**
   * The tiles are positioned relative to the tile at `originX` and `originY`, because
   * the upper left corner of the world can be too far away for a CSS transform.
   */
  constructor(
    readonly zoom: number,
    private readonly originX: number,
    private readonly originY: number,
  ) {
    this.element.style.zIndex = String(zoom);
  }

  /** Whether a point is so far from the origin that the browser would position its tile inaccurately. */
  isFarFrom(point: WorldPoint): boolean {
    const distanceX = Math.abs(point.x * this.tileCount - this.originX);
    const distanceY = Math.abs(point.y * this.tileCount - this.originY);
    return Math.max(distanceX, distanceY) > MAX_TILE_OFFSET;
  }

  /** The number of tiles across the world. */
  private get tileCount(): number {
    return 2 ** this.zoom;
  }

  /** The tiles in view that have no image yet. */
  get missingTiles(): Tile[] {
    return this.visibleTiles.filter(({ key }) => !this.shownImages.has(key));
  }

  /** Moves and scales the tiles to match the camera's current view. */
  place(camera: MapCamera): void {
    const origin = { x: this.originX / this.tileCount, y: this.originY / this.tileCount };
    const { x, y } = camera.toScreen(origin);
    this.element.style.transform = `translate(${x}px, ${y}px) scale(${2 ** (camera.zoom - this.zoom)})`;
  }

  /**
   * Finds the tiles in an area that is `scale` times as wide and high as the view, and removes all others.
   * Returns whether the tiles have changed.
   */
  updateVisibleTiles(camera: MapCamera, scale: number): boolean {
    const range = this.rangeInView(camera, scale);
    const { left, right, top, bottom } = this.visibleRange;
    const isSameRange =
      range.left === left && range.right === right && range.top === top && range.bottom === bottom;
    if (isSameRange) return false;
    this.visibleRange = range;
    this.visibleTiles = this.tilesFromMiddle(range);
    this.removeInvisibleImages();
    return true;
  }

  private rangeInView(camera: MapCamera, scale: number): TileRange {
    const margin = (scale - 1) / 2;
    const from = camera.pointAt(-margin * camera.width, -margin * camera.height);
    const to = camera.pointAt((1 + margin) * camera.width, (1 + margin) * camera.height);
    return {
      left: Math.floor(from.x * this.tileCount),
      right: Math.floor(to.x * this.tileCount),
      top: Math.max(Math.floor(from.y * this.tileCount), 0),
      bottom: Math.min(Math.floor(to.y * this.tileCount), this.tileCount - 1),
    };
  }

  /** Returns the tiles in a range, starting with those in the middle, because they should load first. */
  private tilesFromMiddle({ left, right, top, bottom }: TileRange): Tile[] {
    const tiles: Tile[] = [];
    for (let y = top; y <= bottom; y++) {
      for (let x = left; x <= right; x++) tiles.push({ key: `${this.zoom}/${x}/${y}`, x, y });
    }
    const middle = { x: (left + right) / 2, y: (top + bottom) / 2 };
    const distanceToMiddle = ({ x, y }: Tile) => Math.hypot(x - middle.x, y - middle.y);
    return tiles.sort((a, b) => distanceToMiddle(a) - distanceToMiddle(b));
  }

  private removeInvisibleImages(): void {
    const visibleKeys = new Set(this.visibleTiles.map(({ key }) => key));
    for (const [key, image] of this.shownImages) {
      if (visibleKeys.has(key)) continue;
      image.remove();
      this.shownImages.delete(key);
    }
  }

  /** Adds the image of a missing tile. */
  show({ key, x, y }: Tile, image: HTMLElement): void {
    image.style.left = `${(x - this.originX) * TILE_SIZE}px`;
    image.style.top = `${(y - this.originY) * TILE_SIZE}px`;
    this.element.append(image);
    this.shownImages.set(key, image);
  }
}
