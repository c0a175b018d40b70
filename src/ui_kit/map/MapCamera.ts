import { display } from '@/device/display';
import type { Position } from '@/device/positioning';
import { clamp } from '../gestures/clamp';
import { nearestCopy, toPosition, toWorld, type WorldPoint } from './mercator';

/** The width of a tile in pixels if the zoom is an integer. Otherwise, the tiles are scaled. */
export const TILE_SIZE = 256;

export interface View {
  center: WorldPoint;
  /** At 0, the whole world is as wide as one tile. Each further level doubles its size. */
  zoom: number;
}

interface CameraOptions {
  minZoom?: number;
  maxZoom?: number;
  /** Whether the user can scroll around the world, beyond the date line. */
  wrapsAround?: boolean;
}

/** Whether the user or the app has moved the map. */
export type MoveCause = 'gesture' | 'program';

const FLIGHT_SECONDS = 0.5;
const easeInOut = (share: number) => (share < 0.5 ? 4 * share ** 3 : 1 - 4 * (1 - share) ** 3);

interface Animation {
  /** See `MapCamera.animate`. */
  step(seconds: number): boolean;
  /** The id of the next animation frame. */
  frame: number;
  onEnd(): void;
}

/**
 * The part of the map that is visible. It isn't observable, because it changes in every frame: the map's
 * layers subscribe to it and move their elements directly.
 */
export class MapCamera implements View {
  center: WorldPoint;
  /** In pixels. 0 until the map is rendered. */
  width = 0;
  height = 0;
  private readonly options: Required<CameraOptions>;
  private readonly listeners = new Set<(cause: MoveCause) => void>();
  private animation?: Animation;

  constructor(
    center: Position,
    public zoom: number,
    options: CameraOptions = {},
  ) {
    this.center = toWorld(center);
    this.options = { minZoom: 0, maxZoom: 20, wrapsAround: false, ...options };
  }

  /** The geographic position of the center. */
  get position(): Position {
    const { x, y } = this.center;
    return toPosition({ x: nearestCopy(x, 0.5), y });
  }

  /** The width of the whole world in pixels. */
  get worldSize(): number {
    return worldSizeAt(this.zoom);
  }

  /** Calls the listener on each movement. Returns a disposer. */
  subscribe(listener: (cause: MoveCause) => void): () => void {
    this.listeners.add(listener);
    return () => void this.listeners.delete(listener);
  }

  resize(width: number, height: number): void {
    this.width = width;
    this.height = height;
    this.setView(this, 'program');
  }

  jumpTo(view: View): void {
    this.stop();
    this.setView(view, 'program');
  }

  /**
   * Moves to another view with an animation. Resolves when the animation ends or the user interrupts it.
   * Jumps to the view without an animation if the map isn't rendered or the user prefers reduced motion.
   */
  async flyTo({ center, zoom }: View): Promise<void> {
    if (this.width === 0 || display.prefersLessMotion) return this.jumpTo({ center, zoom });
    const from = { ...this.center, zoom: this.zoom };
    const targetX = this.options.wrapsAround ? nearestCopy(center.x, from.x) : center.x;
    return this.animate((seconds) => {
      const share = easeInOut(Math.min(seconds / FLIGHT_SECONDS, 1));
      const interpolate = (start: number, end: number) => start + (end - start) * share;
      const nextCenter = { x: interpolate(from.x, targetX), y: interpolate(from.y, center.y) };
      this.setView({ center: nextCenter, zoom: interpolate(from.zoom, zoom) }, 'program');
      return share < 1;
    });
  }

  /**
   * Calls `step` in each frame with the seconds since the start, until it returns false or another movement
   * begins. To skip the rest of the animation, `step` is called with `Infinity` and must show the final state.
   * Resolves when the animation has ended.
   */
  animate(step: (seconds: number) => boolean): Promise<void> {
    this.stop();
    return new Promise((resolve) => {
      const startedAt = performance.now();
      const animation: Animation = { step, frame: 0, onEnd: resolve };
      const drawFrame = (now: number) => {
        const continues = step(Math.max(now - startedAt, 0) / 1000);
        // A listener may have stopped this animation during the step, or started another one.
        if (this.animation !== animation) return;
        if (continues) animation.frame = requestAnimationFrame(drawFrame);
        else this.stop();
      };
      animation.frame = requestAnimationFrame(drawFrame);
      this.animation = animation;
    });
  }

  /** Ends the current animation where it is. */
  stop(): void {
    if (!this.animation) return;
    cancelAnimationFrame(this.animation.frame);
    this.animation.onEnd();
    this.animation = undefined;
  }

  /** Jumps to the end of the current animation. */
  finishAnimation(): void {
    this.animation?.step(Number.POSITIVE_INFINITY);
    this.stop();
  }

  /** Shows another view without ending the current animation. */
  setView({ center, zoom }: View, cause: MoveCause): void {
    this.zoom = this.limitZoom(zoom);
    const halfWidth = this.width / 2 / this.worldSize;
    const halfHeight = this.height / 2 / this.worldSize;
    const x = this.options.wrapsAround ? center.x : limitCenter(center.x, halfWidth);
    this.center = { x, y: limitCenter(center.y, halfHeight) };
    for (const listener of this.listeners) listener(cause);
  }

  /**
   * Converts a position on the screen to a point on the map. `x` and `y` are in pixels from the map's upper
   * left corner.
   */
  pointAt(x: number, y: number): WorldPoint {
    const { center, worldSize, width, height } = this;
    return { x: center.x + (x - width / 2) / worldSize, y: center.y + (y - height / 2) / worldSize };
  }

  /** Converts a point on the map to a position on the screen, in pixels from the map's upper left corner. */
  toScreen({ x, y }: WorldPoint): { x: number; y: number } {
    const { center, worldSize, width, height } = this;
    return {
      x: roundToDevicePixels((x - center.x) * worldSize + width / 2),
      y: roundToDevicePixels((y - center.y) * worldSize + height / 2),
    };
  }

  /** Returns the view that shows `point` at `x` and `y`, in pixels from the map's upper left corner. */
  viewWithPointAt(point: WorldPoint, x: number, y: number, zoom = this.zoom): View {
    const limitedZoom = this.limitZoom(zoom);
    const worldSize = worldSizeAt(limitedZoom);
    const center = {
      x: point.x - (x - this.width / 2) / worldSize,
      y: point.y - (y - this.height / 2) / worldSize,
    };
    return { center, zoom: limitedZoom };
  }

  /**
   * Returns the view with the highest zoom that shows all positions at least `padding` pixels from the edges.
   * `positions` must not be empty.
   */
  viewThatFits(positions: readonly Position[], padding: number): View {
    const points = positions.map(toWorld);
    const firstX = points[0]!.x;
    // If the map repeats beyond the date line, positions on both sides of that line are neighbors.
    const xs = points.map(({ x }) => (this.options.wrapsAround ? nearestCopy(x, firstX) : x));
    const ys = points.map(({ y }) => y);
    const left = Math.min(...xs);
    const right = Math.max(...xs);
    const top = Math.min(...ys);
    const bottom = Math.max(...ys);
    const worldSize = Math.min(
      Math.max(this.width - 2 * padding, 1) / (right - left),
      Math.max(this.height - 2 * padding, 1) / (bottom - top),
    );
    const center = { x: (left + right) / 2, y: (top + bottom) / 2 };
    return { center, zoom: this.limitZoom(Math.log2(worldSize / TILE_SIZE)) };
  }

  private limitZoom(zoom: number): number {
    return clamp(zoom, this.options.minZoom, this.options.maxZoom);
  }
}

const worldSizeAt = (zoom: number) => TILE_SIZE * 2 ** zoom;

/** Images look blurred if they aren't aligned with the screen's pixels. */
export const roundToDevicePixels = (pixels: number) =>
  Math.round(pixels * devicePixelRatio) / devicePixelRatio;

/** Keeps the view inside the world, or centers the world if it is smaller than the view. */
const limitCenter = (center: number, halfLength: number) =>
  halfLength > 0.5 ? 0.5 : clamp(center, halfLength, 1 - halfLength);
