import { display } from '@/device/display';
import type { Position } from '@/device/positioning';
import { nearestCopy, toPosition, toWorld, type WorldPoint } from './mercator';

/** How wide a tile shows, in pixels, where the zoom is a whole number. */
export const TILE_SIZE = 256;

export interface View {
  centre: WorldPoint;
  zoom: number;
}

interface CameraOptions {
  minZoom?: number;
  maxZoom?: number;
  /** One can go on over the date line, around the world. */
  wrapsAround?: boolean;
}

/** Who moved the map: fingers and what they set going, or the program. */
export type MoveCause = 'gesture' | 'program';

const FLIGHT = 0.5;
const easeInOut = (share: number) => (share < 0.5 ? 4 * share ** 3 : 1 - 4 * (1 - share) ** 3);

/** Where the map looks. It is no state of React: it changes with every frame, and only the map's layers follow it. */
export class MapCamera implements View {
  centre: WorldPoint;
  /** In pixels; 0 until the map has been drawn. */
  width = 0;
  height = 0;
  private readonly limits: Required<CameraOptions>;
  private readonly followers = new Set<(by: MoveCause) => void>();
  private motion?: { step(seconds: number): boolean; end(): void };

  constructor(
    centre: Position,
    public zoom: number,
    limits: CameraOptions = {},
  ) {
    this.centre = toWorld(centre);
    this.limits = { minZoom: 0, maxZoom: 20, wrapsAround: false, ...limits };
  }

  get position(): Position {
    const { x, y } = this.centre;
    return toPosition({ x: nearestCopy(x, 0.5), y });
  }

  /** How many pixels wide the whole world is. */
  get worldSize(): number {
    return TILE_SIZE * 2 ** this.zoom;
  }

  /** Returns the way to stop following. */
  subscribe(follower: (by: MoveCause) => void): () => void {
    this.followers.add(follower);
    return () => void this.followers.delete(follower);
  }

  resize(width: number, height: number): void {
    Object.assign(this, { width, height });
    this.setView(this, 'program');
  }

  /** Shows another part of the map at once. */
  jumpTo(view: View): void {
    this.stop();
    this.setView(view, 'program');
  }

  /**
   * Moves there within half a second; done as well when a finger takes the map over. A map that nobody sees, or whose
   * user wants nothing to move, is there at once.
   */
  async flyTo({ centre, zoom }: View): Promise<void> {
    if (this.width === 0 || display.prefersLessMotion) return this.jumpTo({ centre, zoom });
    const from = { ...this.centre, zoom: this.zoom };
    const to = { x: this.limits.wrapsAround ? nearestCopy(centre.x, from.x) : centre.x, y: centre.y, zoom };
    const between = (share: number, key: keyof typeof to) => from[key] + (to[key] - from[key]) * share;
    return this.animate((seconds) => {
      const share = easeInOut(Math.min(seconds / FLIGHT, 1));
      const next = { x: between(share, 'x'), y: between(share, 'y') };
      this.setView({ centre: next, zoom: between(share, 'zoom') }, 'program');
      return share < 1;
    });
  }

  /**
   * Calls a step with the seconds since the start, once a frame, until it answers false. Whatever moves the map next
   * ends it.
   */
  animate(step: (seconds: number) => boolean): Promise<void> {
    this.stop();
    return new Promise((resolve) => {
      const start = performance.now();
      const next = (now: number) => {
        if (step(Math.max(now - start, 0) / 1000)) frame = requestAnimationFrame(next);
        else this.stop();
      };
      let frame = requestAnimationFrame(next);
      const end = () => {
        cancelAnimationFrame(frame);
        resolve();
      };
      this.motion = { step, end };
    });
  }

  /** Ends a flight, or what a throw has left of its speed. */
  stop(): void {
    this.motion?.end();
    this.motion = undefined;
  }

  /** Whoever looks away finds the map where it was going, not somewhere on the way. */
  finishFlight(): void {
    this.motion?.step(Number.POSITIVE_INFINITY);
    this.stop();
  }

  /** One step of a motion or a gesture. */
  setView({ centre, zoom }: View, by: MoveCause): void {
    this.zoom = this.limit(zoom);
    const across = this.width / 2 / this.worldSize;
    const down = this.height / 2 / this.worldSize;
    const x = this.limits.wrapsAround ? centre.x : within(centre.x, across, 1 - across);
    this.centre = { x, y: within(centre.y, down, 1 - down) };
    for (const follower of this.followers) follower(by);
  }

  /** The point of the map that shows at a point of the screen, counted from the map's upper left corner. */
  pointAt(x: number, y: number): WorldPoint {
    const { centre, worldSize, width, height } = this;
    return { x: centre.x + (x - width / 2) / worldSize, y: centre.y + (y - height / 2) / worldSize };
  }

  /** Where a point of the map shows, on whole pixels of the screen: between two of them pictures blur. */
  toScreen({ x, y }: WorldPoint): { x: number; y: number } {
    const { centre, worldSize, width, height } = this;
    return {
      x: roundToDevicePixels((x - centre.x) * worldSize + width / 2),
      y: roundToDevicePixels((y - centre.y) * worldSize + height / 2),
    };
  }

  /** The view in which a point of the map shows at a point of the screen. */
  viewWithPointAt(point: WorldPoint, x: number, y: number, zoom = this.zoom): View {
    const limited = this.limit(zoom);
    const worldSize = TILE_SIZE * 2 ** limited;
    const centre = {
      x: point.x - (x - this.width / 2) / worldSize,
      y: point.y - (y - this.height / 2) / worldSize,
    };
    return { centre, zoom: limited };
  }

  /** The nearest view that shows all these positions with so many pixels around them. */
  viewThatFits(positions: readonly Position[], padding: number): View {
    const points = positions.map(toWorld);
    const start = points[0]!.x;
    const xs = points.map(({ x }) => (this.limits.wrapsAround ? nearestCopy(x, start) : x));
    const ys = points.map(({ y }) => y);
    const [left, right, top, bottom] = [Math.min(...xs), Math.max(...xs), Math.min(...ys), Math.max(...ys)];
    const worldSize = Math.min(
      Math.max(this.width - 2 * padding, 1) / (right - left),
      Math.max(this.height - 2 * padding, 1) / (bottom - top),
    );
    const centre = { x: (left + right) / 2, y: (top + bottom) / 2 };
    return { centre, zoom: this.limit(Math.log2(worldSize / TILE_SIZE)) };
  }

  private limit(zoom: number): number {
    return within(zoom, this.limits.minZoom, this.limits.maxZoom);
  }
}

export const roundToDevicePixels = (pixels: number) =>
  Math.round(pixels * devicePixelRatio) / devicePixelRatio;

/** Where there is no room between the limits, the middle. */
const within = (value: number, least: number, most: number) =>
  least > most ? (least + most) / 2 : Math.min(Math.max(value, least), most);
