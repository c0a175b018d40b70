import { makeAutoObservable, reaction, runInAction } from 'mobx';
import type { Disposer } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import type { Position } from '@/device/positioning';
import { showToast } from '@/ui_kit/feedback/overlay';
import type { MoveCause } from '@/ui_kit/map/MapCamera';
import { toWorld } from '@/ui_kit/map/mercator';
import { isSameLocation } from '../distances';
import { findUserPosition } from './findUserPosition';
import type { HomeMap } from './HomeMap';
import { DEFAULT_ZOOM } from './MapMarkers';

/** The spinner of the locate button is shown for at least this long, so that it doesn't flicker. */
const MIN_BUSY_MS = 2000;

/** Moves the home map to the user, and then along with them until they look at another area. */
export class UserTracker {
  /**
   * Whether the user is looking at another area. If not, the map moves along with them. Until they are found,
   * the map shows a default city, and dragging it doesn't count.
   */
  isAway = false;
  /** `interrupted` means that the user has moved the map since locating started, so that it stays in place. */
  private state: 'idle' | 'locating' | 'interrupted' = 'idle';
  /** The position that `isAway` refers to. A newer position is ignored until the map can move there. */
  private userPosition?: Position;
  /** Aborted when the user logs out. */
  private readonly closing = new AbortController();

  constructor(
    private readonly location: Services['location'],
    private readonly map: Pick<HomeMap, 'camera' | 'loader' | 'isGestureActive'>,
  ) {
    this.userPosition = location.position;
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    return [
      this.map.camera.subscribe(this.onCameraMoved),
      reaction(() => [this.location.position, this.isLocating, this.map.isGestureActive], this.trackUser),
    ];
  }

  close(): void {
    this.closing.abort();
  }

  /** Whether the phone is determining the user's position, or the map is moving to that position. */
  get isLocating(): boolean {
    return this.state !== 'idle';
  }

  /**
   * Moves the map to the user and loads the people there, unless the user moves the map in the meantime. If
   * no position is given, locates the phone first.
   */
  async moveToUser(zoom: number, knownPosition?: Position): Promise<void> {
    if (this.isLocating) return;
    this.state = 'locating';
    this.map.camera.stop();
    const minBusyTime = new Promise((resolve) => setTimeout(resolve, MIN_BUSY_MS));
    try {
      await this.showSurroundings(zoom, knownPosition);
      await minBusyTime;
    } finally {
      runInAction(() => {
        this.state = 'idle';
      });
    }
  }

  /** Call this before the map moves to a position that the user has chosen. */
  stopTracking(): void {
    this.isAway = true;
    this.interrupt();
  }

  private async showSurroundings(zoom: number, knownPosition?: Position): Promise<void> {
    const { camera, loader } = this.map;
    const { signal } = this.closing;
    // Even with a known position, this waits for the current event: at the end of a gesture, the map can start
    // to glide, which would stop the flight to the user.
    const position = await (knownPosition ?? findUserPosition(this.location, signal));
    if (signal.aborted) return;
    if (!position) showToast(t(this.location.isAllowed ? 'locationNotFound' : 'locationUnavailable'));
    else if (this.state === 'locating') {
      this.updateUserPosition(position);
      await camera.flyTo({ center: toWorld(position), zoom });
    }
    // If the user has moved the map, the people there are loaded when the map stops moving.
    if (this.state === 'locating' && !signal.aborted) await loader.load({ savesToCache: true });
  }

  /**
   * Moves the map along with the user, unless they are looking at another area. Called again when locating or
   * a gesture ends, because the map can't move before.
   */
  private trackUser(): void {
    if (this.isLocating || this.map.isGestureActive) return;
    const { position } = this.location;
    const wasAway = this.isAway;
    this.updateUserPosition(position);
    // Before the map is rendered, there is nothing to move. `HomeMap.start` then begins at the user's position.
    const isMapRendered = this.map.camera.width > 0;
    if (this.isAway && !wasAway && isMapRendered) void this.moveToUser(DEFAULT_ZOOM, position);
  }

  private onCameraMoved(cause: MoveCause): void {
    if (cause === 'gesture') this.interrupt();
    this.updateIsAway();
  }

  private interrupt(): void {
    if (this.state === 'locating') this.state = 'interrupted';
  }

  private updateUserPosition(position: Position | undefined): void {
    this.userPosition = position;
    this.updateIsAway();
  }

  private updateIsAway(): void {
    const { userPosition, map } = this;
    if (userPosition) this.isAway = !isSameLocation(userPosition, map.camera.position);
  }
}
