import { makeAutoObservable, runInAction } from 'mobx';
import { messageToJsonMap } from '@/api/client/protoJson';
import { type MapRegion, Search } from '@/api/client/search';
import { QueryMapHomeReplySchema } from '@/api/schema/gen/search/v1/search_pb';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { peopleOf } from '@/people/People';
import { overlay, showToast } from '@/ui_kit/feedback/overlay';
import type { MapCamera } from '@/ui_kit/map/MapCamera';
import type { NearbyFilter } from '../NearbyFilter';
import type { MapMarkers } from './MapMarkers';
import { EDGE_MARGIN_PX, scaleRegion, visibleRegion } from './mapRegion';

const CACHE_KEY = 'map_marker_list';
const DEBOUNCE_MS = 1000;
/** If nobody is in view, the search continues in a region that is larger by the first factor, and so on. */
const WIDER_SEARCH_FACTORS = [2, 4];

interface LoadOptions {
  /**
   * Caches the result. When the app starts the next time, the map shows the cached markers until newer ones
   * are loaded.
   */
  savesToCache?: boolean;
  /** Zooms out if nobody is in view, so that the user sees the people who are nearest. */
  mayZoomOut?: boolean;
}

interface RegionOptions {
  savesToCache?: boolean;
  /** Moves people who are already on the map to their current position. */
  updatesPositions?: boolean;
}

/** `ignored` means that the filter has changed since the request. */
type RegionResult = 'found' | 'nobody' | 'failed' | 'ignored';

/** Loads the people and places in view, and adds them to `MapMarkers`. */
export class MarkerLoader {
  isLoading = false;
  /** Whether the latest request has failed. */
  hasFailed = false;
  private latestRequest?: Promise<unknown>;
  /** The id of the latest load. Earlier loads no longer move the map or end the loading state. */
  private latestLoadId = 0;
  private loadTimer?: ReturnType<typeof setTimeout>;
  private newcomersTimer?: ReturnType<typeof setTimeout>;

  constructor(
    private readonly services: Services,
    private readonly camera: MapCamera,
    private readonly markers: MapMarkers,
    private readonly filter: NearbyFilter,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** Shows the cached markers until newer ones are loaded. */
  async restore(): Promise<void> {
    const cached = await this.services.cache.readMessage(CACHE_KEY, QueryMapHomeReplySchema);
    if (cached) this.markers.showCached(cached);
  }

  async load({ savesToCache = false, mayZoomOut = true }: LoadOptions = {}): Promise<void> {
    const loadId = this.begin();
    const view = visibleRegion(this.camera);
    const widerRegions = mayZoomOut ? WIDER_SEARCH_FACTORS.map((factor) => scaleRegion(view, factor)) : [];
    for (const region of [view, ...widerRegions]) {
      const result = await this.loadRegion(region, { savesToCache, updatesPositions: true });
      if (loadId !== this.latestLoadId) return;
      if (result === 'found' && region !== view) await this.zoomOutTo(region);
      if (result !== 'nobody') break;
    }
    this.end(loadId);
  }

  /** Reloads the map at the user's request, and shows a message if loading fails. */
  async reload(): Promise<void> {
    const { root } = this.services;
    const tab = root?.shownTab;
    await this.load();
    const hasUserLeft = root?.shownTab !== tab;
    if (this.hasFailed && !overlay.toast && !hasUserLeft) showToast(t('loadFailed'));
  }

  /** Removes all people from the map, then loads and caches those who match the filter. */
  async applyFilter(): Promise<void> {
    this.markers.clearPeople();
    void this.services.cache.remove(CACHE_KEY);
    await this.load({ savesToCache: true });
  }

  /** Loads the markers in view, unless the user moves the map again within a second. */
  loadDebounced(): void {
    const loadId = this.begin();
    clearTimeout(this.loadTimer);
    this.loadTimer = setTimeout(async () => {
      await this.loadRegion(visibleRegion(this.camera));
      this.end(loadId);
    }, DEBOUNCE_MS);
  }

  /**
   * Loads people and places that have just appeared nearby. Debounced, because the server can announce many
   * of them at once.
   */
  loadNewcomers(): void {
    clearTimeout(this.newcomersTimer);
    this.newcomersTimer = setTimeout(() => this.loadRegion(visibleRegion(this.camera)), DEBOUNCE_MS);
  }

  /**
   * Cancels a scheduled load. If a load is already running, it still adds its markers, but `isLoading`
   * becomes false.
   */
  cancel(): void {
    clearTimeout(this.loadTimer);
    this.latestLoadId++;
    this.isLoading = false;
  }

  close(): void {
    this.cancel();
    clearTimeout(this.newcomersTimer);
  }

  private async loadRegion(region: MapRegion, options: RegionOptions = {}): Promise<RegionResult> {
    const { services, filter } = this;
    this.hasFailed = false;
    await filter.restore();
    const { queryKey } = filter;
    const request = Search.queryMapHome({ ...region, ...filter.requestFields });
    this.latestRequest = request;
    const reply = await peopleOf(services).mergeReply(request, ({ userList }) => userList);
    runInAction(() => {
      if (request === this.latestRequest) this.hasFailed = !reply;
    });
    if (!reply) return 'failed';
    if (queryKey !== filter.queryKey) return 'ignored';
    this.markers.merge(reply, region, options);
    if (options.savesToCache)
      void services.cache.cacheReplyJson(CACHE_KEY, messageToJsonMap(QueryMapHomeReplySchema, reply));
    return reply.userList.length > 0 ? 'found' : 'nobody';
  }

  /** Returns the id of the new load. */
  private begin(): number {
    this.isLoading = true;
    return ++this.latestLoadId;
  }

  private end(loadId: number): void {
    if (loadId !== this.latestLoadId) return;
    runInAction(() => {
      this.isLoading = false;
    });
  }

  private zoomOutTo({ latMin, latMax, lngMin, lngMax }: MapRegion): Promise<void> {
    const corners = [
      { latitude: latMin, longitude: lngMin },
      { latitude: latMax, longitude: lngMax },
    ];
    return this.camera.flyTo(this.camera.viewThatFits(corners, EDGE_MARGIN_PX));
  }
}
