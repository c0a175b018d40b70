import { makeAutoObservable, reaction, runInAction, when } from 'mobx';
import type { Disposer } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import type { Position } from '@/device/positioning';
import { peopleOf } from '@/people/People';
import { showToast } from '@/ui_kit/feedback/overlay';
import { MapCamera, type MoveCause } from '@/ui_kit/map/MapCamera';
import { toWorld } from '@/ui_kit/map/mercator';
import { isSameLocation } from '../distances';
import type { NearbyFilter } from '../NearbyFilter';
import { orShanghai } from '../places/coordinates';
import { findUserPosition } from './findUserPosition';
import { DEFAULT_ZOOM, MapMarkers } from './MapMarkers';
import { MarkerLoader } from './MarkerLoader';

const MIN_ZOOM = 6;
const MAX_ZOOM = 17;
/** The spinner of the locate button is shown for at least this long, so that it doesn't flicker. */
const MIN_BUSY_MS = 2000;
/** The misspelled key can't be corrected, because phones have already stored a value under it. */
const HAS_SHOWN_MAP_KEY = 'alreay_show_map';

/** The map on the home tab. It shows the user's surroundings until they look at another area. */
export class HomeMap {
  readonly camera: MapCamera;
  readonly markers: MapMarkers;
  readonly loader: MarkerLoader;
  /** Whether the user is dragging or zooming the map. */
  isGestureActive = false;
  /** Whether the menu for hiding people or places is open. */
  areOptionsOpen = false;
  /** Whether the phone is determining the user's position, or the map is moving to that position. */
  isLocating = false;
  /** Whether the map's center is away from the user's position. */
  isAway = false;
  /** How the user has moved the map since locating started. If they have, the map stays where it is. */
  private movedBy?: 'gesture' | 'flyTo' = undefined;
  /** Aborted when the user logs out. */
  private readonly closing = new AbortController();

  constructor(
    private readonly services: Services,
    filter: NearbyFilter,
  ) {
    const start = orShanghai(services.location.position);
    this.camera = new MapCamera(start, DEFAULT_ZOOM, {
      minZoom: MIN_ZOOM,
      maxZoom: MAX_ZOOM,
      wrapsAround: true,
    });
    this.markers = new MapMarkers(services, peopleOf(services));
    this.loader = new MarkerLoader(services, this.camera, this.markers, filter);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    return [
      this.camera.subscribe(this.onCameraMoved),
      reaction(
        () => this.services.location.position,
        (_, previousPosition) => this.trackUser(previousPosition),
      ),
    ];
  }

  /**
   * Starts at the user's last position. On the very first start, the map waits for their current position.
   */
  async start(): Promise<void> {
    const { store, location } = this.services;
    const lastPosition = location.position;
    if (lastPosition && store.getBool(HAS_SHOWN_MAP_KEY)) {
      await this.moveToUser(DEFAULT_ZOOM, lastPosition);
      void location.locate();
    } else {
      await this.moveToUser(DEFAULT_ZOOM);
      void store.setBool(HAS_SHOWN_MAP_KEY, true);
    }
  }

  close(): void {
    this.closing.abort();
    this.loader.close();
  }

  locateMe(): Promise<void> {
    return this.moveToUser(MAX_ZOOM);
  }

  /** Replaces markers that may be hours old. If the user was looking at another area, the map stays there. */
  refreshAfterAbsence(): Promise<void> {
    this.markers.expire();
    return this.loader.load({ mayZoomOut: !this.isAway });
  }

  onGestureChange(isActive: boolean): void {
    this.isGestureActive = isActive;
    this.closeOptions();
    if (isActive) this.loader.cancel();
  }

  toggleOptions(): void {
    this.areOptionsOpen = !this.areOptionsOpen;
  }

  closeOptions(): void {
    this.areOptionsOpen = false;
  }

  /** Moves the map to a position that the user has chosen, and loads the people there. */
  async flyTo(position: Position, zoom: number): Promise<void> {
    // Keeps the map at the chosen position when the phone finds the user.
    this.movedBy = 'flyTo';
    await this.camera.flyTo({ center: toWorld(position), zoom });
    this.loader.loadDebounced();
  }

  /** Shows that the phone is being located until `showSurroundings` has finished. */
  private async moveToUser(zoom: number, knownPosition?: Position): Promise<void> {
    if (this.isLocating) return;
    this.isLocating = true;
    const minBusyTime = new Promise((resolve) => setTimeout(resolve, MIN_BUSY_MS));
    let shownPosition: Position | undefined;
    try {
      shownPosition = await this.showSurroundings(zoom, knownPosition);
      await minBusyTime;
    } finally {
      runInAction(() => {
        this.isLocating = false;
      });
    }
    // The user may have traveled on in the meantime.
    if (shownPosition) this.trackUser(shownPosition);
  }

  /**
   * Moves the map to the user and loads the people there, unless the user moves the map in the meantime. If
   * no position is given, locates the phone first. Resolves with the user's position if it is known.
   */
  private async showSurroundings(zoom: number, knownPosition?: Position): Promise<Position | undefined> {
    const { location } = this.services;
    const { signal } = this.closing;
    const showsDefaultCity = location.position === undefined;
    this.camera.stop();
    this.movedBy = undefined;
    const position = knownPosition ?? (await findUserPosition(location, signal));
    if (signal.aborted) return undefined;
    if (position) await this.flyToUser(position, zoom, showsDefaultCity);
    else this.showLocatingError();
    // If the user has moved the map, the people there are loaded when the map stops moving.
    if (!this.movedBy && !signal.aborted) await this.loader.load({ savesToCache: true });
    return position;
  }

  /**
   * Moves the map to the user's position, unless the user has moved the map in the meantime. If the map showed
   * the default city, it moves even if the user has dragged it, but not if they have chosen a position.
   */
  private async flyToUser(position: Position, zoom: number, showsDefaultCity: boolean): Promise<void> {
    if (showsDefaultCity && this.movedBy !== 'flyTo') {
      await when(() => !this.isGestureActive);
      this.movedBy = undefined;
    }
    if (!this.movedBy) await this.camera.flyTo({ center: toWorld(position), zoom });
  }

  private showLocatingError(): void {
    showToast(t(this.services.location.isAllowed ? 'locationNotFound' : 'locationUnavailable'));
  }

  /** Moves the map along with the user, unless they are touching it or looking at another area. */
  private trackUser(previousPosition: Position | undefined): void {
    this.updateIsAway();
    const isMapRendered = this.camera.width > 0;
    // Until a position is known, the map shows the default city in place of the user's surroundings.
    const showedUser = previousPosition ? !this.isCenterAwayFrom(previousPosition) : this.movedBy !== 'flyTo';
    const hasUserLeftCenter = showedUser && this.isAway;
    if (hasUserLeftCenter && isMapRendered && !this.isGestureActive)
      void this.moveToUser(DEFAULT_ZOOM, this.services.location.position);
  }

  private onCameraMoved(cause: MoveCause): void {
    if (cause === 'gesture') this.movedBy ??= 'gesture';
    this.updateIsAway();
    this.markers.onZoom(this.camera.zoom);
  }

  private updateIsAway(): void {
    this.isAway = this.isCenterAwayFrom(this.services.location.position);
  }

  /** False if the position is unknown. */
  private isCenterAwayFrom(position: Position | undefined): boolean {
    return position !== undefined && !isSameLocation(position, this.camera.position);
  }
}
