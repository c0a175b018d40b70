import { makeAutoObservable } from 'mobx';
import type { Disposer } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import type { Position } from '@/device/positioning';
import { peopleOf } from '@/people/People';
import { MapCamera } from '@/ui_kit/map/MapCamera';
import { toWorld } from '@/ui_kit/map/mercator';
import type { NearbyFilter } from '../NearbyFilter';
import { orShanghai } from '../places/coordinates';
import { DEFAULT_ZOOM, MapMarkers } from './MapMarkers';
import { MarkerLoader } from './MarkerLoader';
import { UserTracker } from './UserTracker';

const MIN_ZOOM = 6;
const MAX_ZOOM = 17;
/** The misspelled key can't be corrected, because phones have already stored a value under it. */
const HAS_SHOWN_MAP_KEY = 'alreay_show_map';

/** The map on the home tab. It shows the user's surroundings until they look at another area. */
export class HomeMap {
  readonly camera: MapCamera;
  readonly markers: MapMarkers;
  readonly loader: MarkerLoader;
  readonly tracker: UserTracker;
  /** Whether the user is dragging or zooming the map. */
  isGestureActive = false;
  /** Whether the menu for hiding people or places is open. */
  areOptionsOpen = false;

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
    this.tracker = new UserTracker(services.location, this);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    return [this.camera.subscribe(() => this.markers.onZoom(this.camera.zoom)), ...this.tracker.ready()];
  }

  /**
   * Starts at the user's last position. On the very first start, the map waits for their current position.
   */
  async start(): Promise<void> {
    const { store, location } = this.services;
    const lastPosition = location.position;
    if (lastPosition && store.getBool(HAS_SHOWN_MAP_KEY)) {
      await this.tracker.moveToUser(DEFAULT_ZOOM, lastPosition);
      void location.locate();
    } else {
      await this.tracker.moveToUser(DEFAULT_ZOOM);
      void store.setBool(HAS_SHOWN_MAP_KEY, true);
    }
  }

  close(): void {
    this.tracker.close();
    this.loader.close();
  }

  locateMe(): Promise<void> {
    return this.tracker.moveToUser(MAX_ZOOM);
  }

  /** Replaces markers that may be hours old. If the user was looking at another area, the map stays there. */
  refreshAfterAbsence(): Promise<void> {
    this.markers.expire();
    return this.loader.load({ mayZoomOut: !this.tracker.isAway });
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
    this.tracker.stopTracking();
    await this.camera.flyTo({ center: toWorld(position), zoom });
    this.loader.loadDebounced();
  }
}
