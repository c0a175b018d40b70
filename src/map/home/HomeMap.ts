import { makeAutoObservable, reaction, runInAction, when } from 'mobx';
import type { MapRegion } from '@/api/client/search';
import type { Disposer } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import type { Position } from '@/device/positioning';
import { peopleOf } from '@/people/People';
import { overlay, showToast } from '@/ui_kit/feedback/overlay';
import { MapCamera, type MoveCause } from '@/ui_kit/map/MapCamera';
import { toPosition, toWorld } from '@/ui_kit/map/mercator';
import { isSameLocation } from '../distances';
import type { NearbyFilter } from '../NearbyFilter';
import { orShanghai } from '../places/coordinates';
import { MapMarkers } from './MapMarkers';

const DEFAULT_ZOOM = 13;
const CLOSE_ZOOM = 17;
const RELOAD_DEBOUNCE_MS = 1000;
const ZOOM_DEBOUNCE_MS = 200;
/** After a smaller change, the map doesn't recalculate which markers overlap. */
const MIN_ZOOM_CHANGE = 0.05;
/** If nobody is found, the search is repeated in a larger area, up to this many times in total. */
const MAX_SEARCHES = 3;
/** In pixels. A marker closer to the edge of the map would be partly outside. */
const EDGE_MARGIN = 50;
/** The spinner of the locate button is shown for at least this long, so that it doesn't flicker. */
const MIN_BUSY_MS = 2000;
const MAX_LOCATE_ATTEMPTS = 5;
const LOCATE_RETRY_MS = 2000;
/** No new attempt starts after this time. Indoors a phone may never find its position, and the user is waiting. */
const LOCATE_TIMEOUT_MS = 15_000;

const wait = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));

/** The map on the home tab: moves its camera and loads the people and places in view. */
export class HomeMap {
  readonly camera: MapCamera;
  readonly markers: MapMarkers;
  isHeld = false;
  isLoading = false;
  isLocating = false;
  /** Whether the map's centre is away from the user's position. */
  isAway = false;
  /** The id of the latest load. Earlier ones no longer move the map or end its loading state. */
  private latestLoad = 0;
  /** Counts how often the user has moved the map, to notice moves during a request. */
  private userMoves = 0;
  private reloadTimer?: ReturnType<typeof setTimeout>;
  private zoomTimer?: ReturnType<typeof setTimeout>;
  private newcomersTimer?: ReturnType<typeof setTimeout>;

  constructor(
    private readonly services: Services,
    filter: NearbyFilter,
  ) {
    this.markers = new MapMarkers(services, filter, peopleOf(services));
    const start = orShanghai(services.location.position);
    this.camera = new MapCamera(start, DEFAULT_ZOOM, { minZoom: 6, maxZoom: 17, wrapsAround: true });
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    const { location } = this.services;
    return [
      this.camera.subscribe((by) => this.onCameraMoved(by)),
      reaction(
        () => location.position,
        (_, last) => this.followPosition(last),
      ),
    ];
  }

  /** Starts at the user's last position. Only on the very first start does the map wait for the current one. */
  async start(): Promise<void> {
    const { store, location } = this.services;
    const last = location.position;
    const isKnown = store.getBool('alreay_show_map') && last !== undefined;
    await this.locate({ isFresh: !isKnown, zoom: DEFAULT_ZOOM });
    if (isKnown) void location.locate().then(() => this.followPosition(last));
    else void store.setBool('alreay_show_map', true);
  }

  close(): void {
    this.stopLoading();
    this.camera.stop();
    clearTimeout(this.zoomTimer);
    clearTimeout(this.newcomersTimer);
  }

  locateMe(): Promise<void> {
    return this.locate({ isFresh: true, zoom: CLOSE_ZOOM });
  }

  /** Reloads the map when the user asks for it. Shows an error on failure, because an empty map would be misleading. */
  async update(): Promise<void> {
    const { root } = this.services;
    const tab = root?.shownTab;
    await this.refresh();
    // No error if the user has switched to another tab in the meantime.
    if (this.markers.hasFailed && !overlay.toast && root?.shownTab === tab) showToast(t('loadFailed'));
  }

  /** Loads the people in view. If there are none, searches a larger area and zooms out, unless `stays` is set. */
  async refresh({ savesToCache = false, stays = false } = {}): Promise<void> {
    const load = this.beginLoad();
    let region = this.visibleRegion();
    for (let search = 1; search <= (stays ? 1 : MAX_SEARCHES); search++) {
      const isDone = await this.markers.load(region, { savesToCache, updatesPositions: true });
      // The user has moved the map during the request, or another load has started.
      if (load !== this.latestLoad) return;
      if (isDone) {
        if (search > 1) await this.fit(region);
        break;
      }
      region = widen(region);
    }
    this.endLoad(load);
  }

  /** Replaces markers that may be hours old. If the user was looking at another place, the map stays there. */
  refreshAfterAbsence(): Promise<void> {
    this.markers.expire();
    return this.refresh({ stays: this.isAway });
  }

  /** Loads the map for a changed filter. Also updates the cache: the next start must not show the old result. */
  async applyFilter(): Promise<void> {
    this.markers.clearPeople();
    await this.refresh({ savesToCache: true });
  }

  /** Adds newly announced people and places. Debounced, because many are announced at once after an absence. */
  showNewcomers(): void {
    clearTimeout(this.newcomersTimer);
    this.newcomersTimer = setTimeout(() => this.markers.load(this.visibleRegion()), RELOAD_DEBOUNCE_MS);
  }

  onGestureChange(isHeld: boolean): void {
    this.isHeld = isHeld;
    if (isHeld) this.stopLoading();
  }

  /** Called when the user has moved the map and it has come to rest. */
  onMoveEnd(): void {
    const load = this.beginLoad();
    clearTimeout(this.reloadTimer);
    this.reloadTimer = setTimeout(async () => {
      await this.markers.load(this.visibleRegion());
      this.endLoad(load);
    }, RELOAD_DEBOUNCE_MS);
  }

  /** Moves the map to a place that the user has asked for. */
  flyTo(position: Position, zoom: number): Promise<void> {
    this.userMoves++;
    return this.camera.flyTo({ centre: toWorld(position), zoom });
  }

  private async locate({ isFresh, zoom }: { isFresh: boolean; zoom: number }): Promise<void> {
    if (this.isLocating) return;
    this.isLocating = true;
    const minBusyTime = wait(MIN_BUSY_MS);
    this.camera.stop();
    const { location } = this.services;
    const wasUnknown = location.position === undefined;
    let { userMoves } = this;
    try {
      const position = isFresh ? await this.findPosition() : location.position;
      if (position && wasUnknown) {
        // The map has started in Shanghai, for want of a position. Move it to the user even if they have dragged it.
        await when(() => !this.isHeld);
        userMoves = this.userMoves;
      }
      if (!position) showToast(t(location.isAllowed ? 'locationNotFound' : 'locationUnavailable'));
      // If the user has moved the map in the meantime, it stays there. `onMoveEnd` loads that area.
      else if (userMoves === this.userMoves) await this.camera.flyTo({ centre: toWorld(position), zoom });
      if (userMoves === this.userMoves) await this.refresh({ savesToCache: true });
      await minBusyTime;
    } finally {
      runInAction(() => {
        this.isLocating = false;
      });
    }
  }

  /** Follows the user's position, unless they are touching the map or looking at another place. */
  private followPosition(last: Position | undefined): void {
    const isShown = this.camera.width > 0;
    this.isAway = this.isFarFrom(this.services.location.position);
    if (!isShown || this.isHeld || this.isFarFrom(last)) return;
    if (this.isAway) void this.locate({ isFresh: false, zoom: DEFAULT_ZOOM });
  }

  private isFarFrom(position?: Position): boolean {
    return position !== undefined && !isSameLocation(position, this.camera.position);
  }

  private async findPosition(): Promise<Position | undefined> {
    const startedAt = Date.now();
    for (let attempt = 1; attempt <= MAX_LOCATE_ATTEMPTS; attempt++) {
      const position = await this.services.location.locate();
      if (position) return position;
      if (Date.now() - startedAt >= LOCATE_TIMEOUT_MS) break;
      if (attempt < MAX_LOCATE_ATTEMPTS) await wait(LOCATE_RETRY_MS);
    }
    return undefined;
  }

  /** Cancels a scheduled load. A running one still adds its markers, but the map no longer shows that it is loading. */
  private stopLoading(): void {
    clearTimeout(this.reloadTimer);
    this.latestLoad++;
    this.isLoading = false;
  }

  private beginLoad(): number {
    this.isLoading = true;
    return ++this.latestLoad;
  }

  private endLoad(load: number): void {
    if (load !== this.latestLoad) return;
    runInAction(() => {
      this.isLoading = false;
    });
  }

  private onCameraMoved(by: MoveCause): void {
    if (by === 'gesture') this.userMoves++;
    const { zoom } = this.camera;
    this.isAway = this.isFarFrom(this.services.location.position);
    if (Math.abs(zoom - this.markers.zoom) <= MIN_ZOOM_CHANGE) return;
    clearTimeout(this.zoomTimer);
    this.zoomTimer = setTimeout(
      () =>
        runInAction(() => {
          this.markers.zoom = this.camera.zoom;
        }),
      ZOOM_DEBOUNCE_MS,
    );
  }

  private visibleRegion(): MapRegion {
    const { width, height, centre, position } = this.camera;
    // The camera's longitude keeps growing when the user scrolls around the world. The server needs the real one.
    const excess = toPosition(centre).longitude - position.longitude;
    const [x, y] = [Math.min(EDGE_MARGIN, width / 4), Math.min(EDGE_MARGIN, height / 4)];
    const southWest = toPosition(this.camera.pointAt(x, height - y));
    const northEast = toPosition(this.camera.pointAt(width - x, y));
    return {
      latMin: southWest.latitude,
      latMax: northEast.latitude,
      lngMin: southWest.longitude - excess,
      lngMax: northEast.longitude - excess,
    };
  }

  private fit({ latMin, latMax, lngMin, lngMax }: MapRegion): Promise<void> {
    const corners = [
      { latitude: latMin, longitude: lngMin },
      { latitude: latMax, longitude: lngMax },
    ];
    return this.camera.flyTo(this.camera.viewThatFits(corners, EDGE_MARGIN));
  }
}

/** Doubles the width and height of a region around its centre. */
function widen({ latMin, latMax, lngMin, lngMax }: MapRegion): MapRegion {
  const [up, across] = [(latMax - latMin) / 2, (lngMax - lngMin) / 2];
  return { latMin: latMin - up, latMax: latMax + up, lngMin: lngMin - across, lngMax: lngMax + across };
}
