import { mediaAddress } from '@/device/mediaFile';
import { type MapCamera, TILE_SIZE } from './MapCamera';

export type LoadTile = (z: number, x: number, y: number) => Promise<Blob>;

/** A browser opens six connections to a host; the app's calls must find one free while tiles load. */
const PARALLEL = 4;
/** A tile that could not be had is asked for again after so long, if it is still in view. */
const RETRY_PAUSE = 5000;
/** Pictures kept at hand for tiles that come back into view. */
const CACHE_SIZE = 64;
/**
 * So many levels further out lies a coarse map, three times as wide as the view: quick fingers find it where tiles are
 * missing. It takes two to six tiles.
 */
const GROUND = 3;
/** Browsers place things so many tiles away inexactly. */
const FAR = 4096;
/** How far the zoom goes from a level before the next one takes over; more than a half, or they would alternate. */
const REACH = 0.6;

interface Tile {
  key: string;
  x: number;
  y: number;
}

/** The tiles of one zoom level. They lie in one element, which the browser moves and scales as a whole. */
class Level {
  readonly element = document.createElement('div');
  wanted: Tile[] = [];
  private readonly shown = new Map<string, HTMLElement>();
  private covered = '';

  /** Tiles are placed from one of them: pixels counted across the whole world are too many for a transform. */
  constructor(
    readonly zoom: number,
    private readonly originX: number,
    private readonly originY: number,
  ) {
    this.element.style.zIndex = String(zoom);
  }

  isFarFrom(x: number, y: number): boolean {
    const count = 2 ** this.zoom;
    return Math.max(Math.abs(x * count - this.originX), Math.abs(y * count - this.originY)) > FAR;
  }

  get missing(): Tile[] {
    return this.wanted.filter(({ key }) => !this.shown.has(key));
  }

  place(camera: MapCamera): void {
    const count = 2 ** this.zoom;
    const { x, y } = camera.toScreen({ x: this.originX / count, y: this.originY / count });
    this.element.style.transform = `translate(${x}px, ${y}px) scale(${2 ** (camera.zoom - this.zoom)})`;
  }

  /** Finds out which tiles are in view, those in the middle first. Answers whether they are others than before. */
  cover(camera: MapCamera, views: number): boolean {
    const count = 2 ** this.zoom;
    const around = (views - 1) / 2;
    const from = camera.pointAt(-around * camera.width, -around * camera.height);
    const to = camera.pointAt((1 + around) * camera.width, (1 + around) * camera.height);
    const [left, right] = [Math.floor(from.x * count), Math.floor(to.x * count)];
    const [top, bottom] = [Math.max(Math.floor(from.y * count), 0), Math.floor(to.y * count)];
    const covered = [left, right, top, bottom].join();
    if (covered === this.covered) return false;
    this.covered = covered;
    this.wanted = [];
    for (let y = top; y <= bottom && y < count; y++) {
      for (let x = left; x <= right; x++) this.wanted.push({ key: `${this.zoom}/${x}/${y}`, x, y });
    }
    const fromMiddle = ({ x, y }: Tile) => Math.hypot(2 * x - left - right, 2 * y - top - bottom);
    this.wanted.sort((a, b) => fromMiddle(a) - fromMiddle(b));
    const keys = new Set(this.wanted.map(({ key }) => key));
    for (const [key, picture] of this.shown) {
      if (keys.has(key)) continue;
      picture.remove();
      this.shown.delete(key);
    }
    return true;
  }

  show({ key, x, y }: Tile, picture: HTMLElement): void {
    picture.style.left = `${(x - this.originX) * TILE_SIZE}px`;
    picture.style.top = `${(y - this.originY) * TILE_SIZE}px`;
    this.element.append(picture);
    this.shown.set(key, picture);
  }
}

/** Draws the map's tiles. While those of a new zoom level load, the level before stays beneath them. */
export class TileLayer {
  private readonly levels = new Map<number, Level>();
  private readonly pictures = new Map<string, HTMLElement>();
  private readonly loading = new Set<string>();
  private readonly failed = new Set<string>();
  private current: number;

  constructor(
    private readonly element: HTMLElement,
    private readonly camera: MapCamera,
    readonly load: LoadTile,
    /** All tiles in view show. */
    private readonly onComplete: () => void,
  ) {
    this.current = Math.round(camera.zoom);
  }

  draw(): void {
    const { camera } = this;
    if (Math.abs(camera.zoom - this.current) > REACH) this.current = Math.round(camera.zoom);
    const hasNew = this.level(this.current).cover(camera, 1);
    const hasNewGround = this.level(this.ground).cover(camera, 3);
    for (const level of this.levels.values()) level.place(camera);
    if (!hasNew && !hasNewGround) return;
    this.failed.clear();
    this.fill();
  }

  remove(): void {
    this.element.remove();
  }

  private get ground(): number {
    return Math.max(this.current - GROUND, 0);
  }

  private level(zoom: number): Level {
    const known = this.levels.get(zoom);
    const { x, y } = this.camera.centre;
    if (known && !known.isFarFrom(x, y)) return known;
    known?.element.remove();
    const level = new Level(zoom, Math.floor(x * 2 ** zoom), Math.floor(y * 2 ** zoom));
    this.levels.set(zoom, level);
    this.element.append(level.element);
    return level;
  }

  /** Shows what is at hand and loads the rest, a few at a time. What failed waits until the map can be seen. */
  fill(): void {
    const [current, ground] = [this.level(this.current), this.level(this.ground)];
    for (const level of [current, ground]) {
      for (const tile of level.missing) {
        const picture = this.pictures.get(tile.key);
        if (picture) level.show(tile, picture);
        else if (this.loading.size < PARALLEL && !this.loading.has(tile.key) && !this.failed.has(tile.key)) {
          void this.fetch(level.zoom, tile);
        }
      }
    }
    if (current.missing.length > 0) return;
    for (const level of this.levels.values()) {
      if (level === ground || level === current) continue;
      level.element.remove();
      this.levels.delete(level.zoom);
    }
    this.onComplete();
  }

  private async fetch(zoom: number, { key, x, y }: Tile): Promise<void> {
    this.loading.add(key);
    try {
      // The map goes on to the east and to the west.
      const column = ((x % 2 ** zoom) + 2 ** zoom) % 2 ** zoom;
      this.keep(key, await decoded(await this.load(zoom, column, y)));
    } catch {
      this.failed.add(key);
      setTimeout(() => this.failed.delete(key) && this.element.checkVisibility() && this.fill(), RETRY_PAUSE);
    }
    this.loading.delete(key);
    // Nothing more is loaded for a map that was closed.
    if (this.element.isConnected) this.fill();
  }

  private keep(key: string, picture: HTMLElement): void {
    this.pictures.set(key, picture);
    for (const [old, { isConnected }] of this.pictures) {
      if (this.pictures.size <= CACHE_SIZE) return;
      if (!isConnected) this.pictures.delete(old);
    }
  }
}

/** A picture that is ready to be drawn: one that still has to be decoded would hold up a frame or flash. */
async function decoded(file: Blob): Promise<HTMLElement> {
  const picture = new Image();
  picture.alt = '';
  picture.src = (await mediaAddress(file)).address;
  try {
    await picture.decode();
  } finally {
    URL.revokeObjectURL(picture.src);
  }
  return picture;
}
