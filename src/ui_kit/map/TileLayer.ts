import { createMediaUrl } from '@/device/mediaFile';
import type { MapCamera } from './MapCamera';
import { type Tile, TileLevel } from './TileLevel';

export type LoadTile = (z: number, x: number, y: number) => Promise<Blob>;

/** Browsers open at most six connections to a host. Two stay free for the app's other requests. */
const MAX_PARALLEL_REQUESTS = 4;
const RETRY_DELAY_MS = 5000;
/**
 * The number of images that stay cached for tiles that come back into view. On a large
 * screen, the cache can be larger, because it also contains all images that are on the map.
 */
export const CACHE_SIZE = 64;
/**
 * While sharp tiles are loading, a blurry overview is visible behind them. Its zoom level is lower by
 * `OVERVIEW_LEVELS`, and it is `OVERVIEW_SCALE` times as wide and high as the view.
 */
const OVERVIEW_LEVELS = 3;
const OVERVIEW_SCALE = 3;
/**
 * The map switches to the tiles of another zoom level when its zoom differs from the current level by more
 * than this. At 0.5, the map could flicker between two levels.
 */
const MAX_LEVEL_DISTANCE = 0.6;

/**
 * The map's tiles in one theme and language. `TileLayers` creates it and calls `draw`
 * when the camera has moved. The previous zoom level stays visible while a new one loads.
 */
export class TileLayer {
  /** By zoom level. */
  private readonly levels = new Map<number, TileLevel>();
  /** Images by the key of their tile, oldest first. */
  private readonly cachedImages = new Map<string, HTMLElement>();
  /** The keys of tiles that are loading. */
  private readonly loading = new Set<string>();
  /** The keys of tiles that failed to load and wait for their retry. */
  private readonly failed = new Set<string>();
  /** The zoom level of the sharp tiles. */
  private currentZoom: number;

  constructor(
    private readonly element: HTMLElement,
    private readonly camera: MapCamera,
    readonly load: LoadTile,
    /** Called when all tiles in view are shown. */
    private readonly onComplete: () => void,
  ) {
    this.currentZoom = Math.round(camera.zoom);
  }

  /** Moves the tiles to the camera's current view, and loads those that have come into view. */
  draw(): void {
    const { camera } = this;
    const isLevelOutdated = Math.abs(camera.zoom - this.currentZoom) > MAX_LEVEL_DISTANCE;
    if (isLevelOutdated) this.currentZoom = Math.round(camera.zoom);
    const { current, overview } = this.openLevels();
    const haveTilesChanged = current.updateVisibleTiles(camera, 1);
    const hasOverviewChanged = overview.updateVisibleTiles(camera, OVERVIEW_SCALE);
    for (const level of this.levels.values()) level.place(camera);
    if (!haveTilesChanged && !hasOverviewChanged) return;
    // The user is moving the map, so retry failed tiles immediately.
    this.failed.clear();
    this.fill();
  }

  /** Shows cached tiles and loads the others. Removes other zoom levels once all tiles are shown. */
  fill(): void {
    const { current, overview } = this.openLevels();
    this.fillLevel(current);
    this.fillLevel(overview);
    if (current.missingTiles.length > 0) return;
    for (const level of this.levels.values()) {
      if (level !== overview && level !== current) this.removeLevel(level);
    }
    this.onComplete();
  }

  remove(): void {
    this.element.remove();
  }

  private openLevels(): { current: TileLevel; overview: TileLevel } {
    const overviewZoom = Math.max(this.currentZoom - OVERVIEW_LEVELS, 0);
    return { current: this.openLevel(this.currentZoom), overview: this.openLevel(overviewZoom) };
  }

  /**
   * Returns the existing level for a zoom, or creates a new one if the map has moved too far from the level's
   * origin.
   */
  private openLevel(zoom: number): TileLevel {
    const existing = this.levels.get(zoom);
    const { center } = this.camera;
    if (existing && !existing.isFarFrom(center)) return existing;
    if (existing) this.removeLevel(existing);
    const level = new TileLevel(zoom, Math.floor(center.x * 2 ** zoom), Math.floor(center.y * 2 ** zoom));
    this.levels.set(zoom, level);
    this.element.append(level.element);
    return level;
  }

  private removeLevel(level: TileLevel): void {
    level.element.remove();
    this.levels.delete(level.zoom);
  }

  private fillLevel(level: TileLevel): void {
    for (const tile of level.missingTiles) {
      const image = this.cachedImages.get(tile.key);
      if (image) level.show(tile, image);
      else if (this.canLoad(tile)) void this.loadTile(level.zoom, tile);
    }
  }

  private canLoad({ key }: Tile): boolean {
    return this.loading.size < MAX_PARALLEL_REQUESTS && !this.loading.has(key) && !this.failed.has(key);
  }

  private async loadTile(zoom: number, { key, x, y }: Tile): Promise<void> {
    this.loading.add(key);
    const tileCount = 2 ** zoom;
    // The map repeats to the east and west, so `x` can be negative or beyond the last tile.
    const wrappedX = ((x % tileCount) + tileCount) % tileCount;
    try {
      this.cacheImage(key, await decodeImage(await this.load(zoom, wrappedX, y)));
    } catch {
      // The phone may be offline, so try again later.
      this.failed.add(key);
      setTimeout(() => this.retry(key), RETRY_DELAY_MS);
    }
    this.loading.delete(key);
    const isRemoved = !this.element.isConnected;
    if (!isRemoved) this.fill();
  }

  private retry(key: string): void {
    const isStillNeeded = this.failed.delete(key);
    // Don't load tiles for a hidden map. `TileLayers.show` loads them when the map is visible again.
    const isMapVisible = this.element.checkVisibility();
    if (isStillNeeded && isMapVisible) this.fill();
  }

  /**
   * Adds an image to the cache. If the cache is full, first deletes the oldest images that aren't
   * on the map. The new image isn't on the map yet either, but must stay until `fill` shows it.
   */
  private cacheImage(key: string, image: HTMLElement): void {
    for (const [oldKey, { isConnected }] of this.cachedImages) {
      if (this.cachedImages.size < CACHE_SIZE) break;
      if (!isConnected) this.cachedImages.delete(oldKey);
    }
    this.cachedImages.set(key, image);
  }
}

/**
 * Decodes the image before it is shown. Otherwise, the image could flash, or the browser could skip a frame.
 */
async function decodeImage(file: Blob): Promise<HTMLElement> {
  const image = new Image();
  image.alt = '';
  image.src = (await createMediaUrl(file)).url;
  try {
    await image.decode();
  } finally {
    URL.revokeObjectURL(image.src);
  }
  return image;
}
