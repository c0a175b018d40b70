import { makeAutoObservable, reaction, runInAction, when } from 'mobx';
import type { MapRegion } from '@/api/client/search';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import type { Position } from '@/device/positioning';
import { peopleOf } from '@/people/People';
import { overlay, showToast } from '@/ui_kit/feedback/overlay';
import { MapCamera, type MovedBy } from '@/ui_kit/map/MapCamera';
import { toPosition, toWorld } from '@/ui_kit/map/mercator';
import { isSamePlace } from '../distances';
import type { NearbyFilter } from '../NearbyFilter';
import { orShanghai } from '../places/coordinates';
import { MapMarkers } from './MapMarkers';

const ZOOM = 13;
const CLOSE_ZOOM = 17;
/** Whoever has moved the map may go on at once. */
const RELOAD_PAUSE = 1000;
/** Markers make room for each other once a zoom has ended, and only after one that is worth it. */
const ZOOM_PAUSE = 200;
const ZOOM_STEP = 0.05;
/** A search that finds nobody looks further around, twice. */
const SEARCHES = 3;
/** What lies so near the edge, in pixels, is hidden by its marker or half out of sight. */
const EDGE = 50;
/** A busy sign that only flickers tells nothing. */
const LEAST_BUSY = 2000;
const FIXES = 5;
const FIX_PAUSE = 2000;
/** Indoors a phone may look for long and find nothing: people wait for the map. */
const LONGEST_SEARCH = 15_000;

const wait = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));

/** The map of the first tab: where it looks, and what it searches there. */
export class HomeMap {
  readonly camera: MapCamera;
  readonly markers: MapMarkers;
  isHeld = false;
  isLoading = false;
  isLocating = false;
  /** The middle of the map is another place than the user's own. */
  isAway = false;
  private loads = 0;
  /** How often the user has moved the map. */
  private moves = 0;
  private reload?: ReturnType<typeof setTimeout>;
  private rezoom?: ReturnType<typeof setTimeout>;
  private recount?: ReturnType<typeof setTimeout>;

  constructor(
    private readonly services: Services,
    filter: NearbyFilter,
  ) {
    this.markers = new MapMarkers(services, filter, peopleOf(services));
    const start = orShanghai(services.location.position);
    this.camera = new MapCamera(start, ZOOM, { least: 6, most: 17, turns: true });
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): (() => void)[] {
    const { location } = this.services;
    return [
      this.camera.follow((by) => this.onCameraMoved(by)),
      reaction(
        () => location.position,
        (_, last) => this.catchUp(last),
      ),
    ];
  }

  /** The first time ever the phone says where it is; later the map begins where the user was last. */
  async start(): Promise<void> {
    const { store, location } = this.services;
    const last = location.position;
    const isKnown = store.getBool('alreay_show_map') && last !== undefined;
    await this.locate({ isFresh: !isKnown, zoom: ZOOM });
    if (isKnown) void location.locate().then(() => this.catchUp(last));
    else void store.setBool('alreay_show_map', true);
  }

  close(): void {
    this.rest();
    this.camera.stop();
    clearTimeout(this.rezoom);
    clearTimeout(this.recount);
  }

  locateMe(): Promise<void> {
    return this.locate({ isFresh: true, zoom: CLOSE_ZOOM });
  }

  /** The user asks who is here now. Without an answer the map would say that nobody else is. */
  async update(): Promise<void> {
    const { root } = this.services;
    const tab = root?.shownTab;
    await this.refresh();
    // Whoever has gone on doesn't wait for it.
    if (this.markers.hasFailed && !overlay.toast && root?.shownTab === tab) showToast(t('loadFailed'));
  }

  /** Looks for people in sight, and around if there is nobody, unless the map is to stay where it is. */
  async refresh({ isKept = false, stays = false } = {}): Promise<void> {
    const load = this.beginLoad();
    let region = this.regionInSight();
    for (let search = 1; search <= (stays ? 1 : SEARCHES); search++) {
      const isDone = await this.markers.load(region, { isKept, isAnew: true });
      // Whoever has moved the map meanwhile isn't taken back.
      if (load !== this.loads) return;
      if (isDone) {
        if (search > 1) await this.fit(region);
        break;
      }
      region = widen(region);
    }
    this.endLoad(load);
  }

  /** Whoever was here hours ago may be gone. The map stays where its user looks elsewhere. */
  lookAgain(): Promise<void> {
    this.markers.expire();
    return this.refresh({ stays: this.isAway });
  }

  /** Another filter finds other people; those of the last one don't come back at the next start either. */
  async showFiltered(): Promise<void> {
    this.markers.forgetPeople();
    await this.refresh({ isKept: true });
  }

  /** Whoever has just appeared in sight stands there, and nothing else moves. After a while away many come at once. */
  showNewcomers(): void {
    clearTimeout(this.recount);
    this.recount = setTimeout(() => this.markers.load(this.regionInSight()), RELOAD_PAUSE);
  }

  onHold(isHeld: boolean): void {
    this.isHeld = isHeld;
    if (isHeld) this.rest();
  }

  /** The user has moved the map. */
  onRest(): void {
    const load = this.beginLoad();
    clearTimeout(this.reload);
    this.reload = setTimeout(async () => {
      await this.markers.load(this.regionInSight());
      this.endLoad(load);
    }, RELOAD_PAUSE);
  }

  /** The user wants to see another place. */
  flyTo(position: Position, zoom: number): Promise<void> {
    this.moves++;
    return this.camera.flyTo({ centre: toWorld(position), zoom });
  }

  private async locate({ isFresh, zoom }: { isFresh: boolean; zoom: number }): Promise<void> {
    if (this.isLocating) return;
    this.isLocating = true;
    const shown = wait(LEAST_BUSY);
    this.camera.stop();
    const { location } = this.services;
    const isLost = location.position === undefined;
    let { moves } = this;
    try {
      const position = isFresh ? await this.findMe() : location.position;
      if (position && isLost) {
        // The map began in a city that means nothing to him: whoever has moved it there was looking for himself.
        await when(() => !this.isHeld);
        moves = this.moves;
      }
      if (!position) showToast(t(location.isAllowed ? 'locationNotFound' : 'locationUnavailable'));
      // Whoever has moved the map meanwhile isn't taken back, and already gets what he looks at.
      else if (moves === this.moves) await this.camera.flyTo({ centre: toWorld(position), zoom });
      if (moves === this.moves) await this.refresh({ isKept: true });
      await shown;
    } finally {
      runInAction(() => {
        this.isLocating = false;
      });
    }
  }

  /** Whoever has travelled wants to see who is around him now, unless he looks elsewhere or has the map in his hand. */
  private catchUp(last: Position | undefined): void {
    const isShown = this.camera.width > 0;
    this.isAway = this.isFarFrom(this.services.location.position);
    if (!isShown || this.isHeld || this.isFarFrom(last)) return;
    if (this.isAway) void this.locate({ isFresh: false, zoom: ZOOM });
  }

  private isFarFrom(position?: Position): boolean {
    return position !== undefined && !isSamePlace(position, this.camera.position);
  }

  private async findMe(): Promise<Position | undefined> {
    const startedAt = Date.now();
    for (let tried = 1; tried <= FIXES; tried++) {
      const position = await this.services.location.locate();
      if (position) return position;
      if (Date.now() - startedAt >= LONGEST_SEARCH) break;
      if (tried < FIXES) await wait(FIX_PAUSE);
    }
    return undefined;
  }

  /** What is being loaded still arrives, but the map no longer waits for it. */
  private rest(): void {
    clearTimeout(this.reload);
    this.loads++;
    this.isLoading = false;
  }

  private beginLoad(): number {
    this.isLoading = true;
    return ++this.loads;
  }

  private endLoad(load: number): void {
    if (load !== this.loads) return;
    runInAction(() => {
      this.isLoading = false;
    });
  }

  private onCameraMoved(by: MovedBy): void {
    if (by === 'gesture') this.moves++;
    const { zoom } = this.camera;
    this.isAway = this.isFarFrom(this.services.location.position);
    if (Math.abs(zoom - this.markers.zoom) <= ZOOM_STEP) return;
    clearTimeout(this.rezoom);
    this.rezoom = setTimeout(
      () =>
        runInAction(() => {
          this.markers.zoom = this.camera.zoom;
        }),
      ZOOM_PAUSE,
    );
  }

  private regionInSight(): MapRegion {
    const { width, height, centre, position } = this.camera;
    // Whoever goes on around the world is where he was.
    const turns = toPosition(centre).longitude - position.longitude;
    const [x, y] = [Math.min(EDGE, width / 4), Math.min(EDGE, height / 4)];
    const southWest = toPosition(this.camera.under(x, height - y));
    const northEast = toPosition(this.camera.under(width - x, y));
    return {
      latMin: southWest.latitude,
      latMax: northEast.latitude,
      lngMin: southWest.longitude - turns,
      lngMax: northEast.longitude - turns,
    };
  }

  private fit({ latMin, latMax, lngMin, lngMax }: MapRegion): Promise<void> {
    const corners = [
      { latitude: latMin, longitude: lngMin },
      { latitude: latMax, longitude: lngMax },
    ];
    return this.camera.flyTo(this.camera.viewOf(corners, EDGE));
  }
}

/** The same middle, twice as wide and high. */
function widen({ latMin, latMax, lngMin, lngMax }: MapRegion): MapRegion {
  const [up, across] = [(latMax - latMin) / 2, (lngMax - lngMin) / 2];
  return { latMin: latMin - up, latMax: latMax + up, lngMin: lngMin - across, lngMax: lngMax + across };
}
