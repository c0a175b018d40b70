import { makeAutoObservable, runInAction } from 'mobx';
import { messageToJsonMap } from '@/api/client/protoJson';
import { type MapRegion, Search } from '@/api/client/search';
import { type QueryMapHomeReply, QueryMapHomeReplySchema } from '@/api/schema/gen/search/v1/search_pb';
import type { Services } from '@/app/services';
import { FROM_CACHE } from '@/app/sync/logicalClock';
import type { People } from '@/people/People';
import type { NearbyFilter } from '../NearbyFilter';
import { declutterPeople, maxMarkers, spreadPlaces } from './declutter';
import { wholeWorld } from './mapRegion';
import { type MapPerson, type MapPlace, type MergeOptions, mergePeople, mergePlaces } from './mergeMarkers';

export const DEFAULT_ZOOM = 13;
const CACHE_KEY = 'map_marker_list';
const MAX_PLACES = 100;
/** While the map also shows people, it shows only the newest places, so that it doesn't get too crowded. */
const MAX_PLACES_BESIDE_PEOPLE = 15;
/** Smaller changes of the zoom don't change which markers overlap. */
const MIN_ZOOM_CHANGE = 0.05;
const ZOOM_DEBOUNCE_MS = 200;

/** `ignored` means that the filter has changed since the request. */
type LoadResult = 'found' | 'nobody' | 'failed' | 'ignored';

/** Stores all people and places that were found so far, and selects those that fit on the map. */
export class MapMarkers {
  showsPeople: boolean;
  showsPlaces: boolean;
  /** At a lower zoom, fewer people are shown, so that they don't overlap. */
  private zoom = DEFAULT_ZOOM;
  private zoomTimer?: ReturnType<typeof setTimeout>;
  /** Whether the latest request has failed. */
  hasFailed = false;
  private latestRequest?: Promise<unknown>;
  private people: readonly MapPerson[] = [];
  private places: readonly MapPlace[] = [];
  /** Increases when the filter changes. Responses for an earlier filter are ignored. */
  private generation = 0;
  /**
   * Whether the markers come from the cache or are hours old. If so, the next response replaces all of them.
   */
  private isOutdated = false;

  constructor(
    private readonly services: Pick<Services, 'cache' | 'store'>,
    private readonly filter: NearbyFilter,
    private readonly profiles: People,
  ) {
    this.showsPeople = !services.store.getBool('is_hidden_user');
    this.showsPlaces = !services.store.getBool('is_hidden_club');
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get shownPeople(): readonly MapPerson[] {
    if (!this.showsPeople) return [];
    const people = this.people.filter(({ userId }) => !this.profiles.isHidden(userId));
    return declutterPeople(people, this.zoom);
  }

  get shownPlaces(): readonly MapPlace[] {
    if (!this.showsPlaces) return [];
    const limit = this.showsPeople ? MAX_PLACES_BESIDE_PEOPLE : this.maxMarkers;
    return spreadPlaces(this.places.slice(-limit), this.zoom);
  }

  /** Call this whenever the map moves. The markers are selected again once the user has stopped zooming. */
  onZoom(zoom: number): void {
    clearTimeout(this.zoomTimer);
    if (Math.abs(zoom - this.zoom) <= MIN_ZOOM_CHANGE) return;
    this.zoomTimer = setTimeout(() => runInAction(() => (this.zoom = zoom)), ZOOM_DEBOUNCE_MS);
  }

  /** Shows the cached markers until newer ones are loaded. */
  async restore(): Promise<void> {
    const cached = await this.services.cache.readMessage(CACHE_KEY, QueryMapHomeReplySchema);
    if (!cached || this.people.length > 0) return;
    for (const user of cached.userList) this.profiles.merge(user, FROM_CACHE);
    runInAction(() => {
      this.merge(cached, { region: wholeWorld, isNew: false, updatesPositions: false });
      this.isOutdated = true;
    });
  }

  /** Makes the next response replace all markers, even those outside its region. */
  expire(): void {
    this.isOutdated = true;
  }

  /** Removes all people, also from the cache. Call this when the filter has changed. */
  clearPeople(): void {
    this.generation++;
    this.people = [];
    void this.services.cache.remove(CACHE_KEY);
  }

  /**
   * Loads the people and places in a region. People who are already on the map keep their position there,
   * unless `updatesPositions` is set or the markers are outdated.
   */
  async load(
    region: MapRegion,
    { savesToCache = false, updatesPositions = false } = {},
  ): Promise<LoadResult> {
    const { generation } = this;
    const reply = await this.fetch(region);
    if (!reply) return 'failed';
    if (generation !== this.generation) return 'ignored';
    const options = this.isOutdated
      ? { region: wholeWorld, updatesPositions: true }
      : { region, updatesPositions };
    runInAction(() => this.merge(reply, { ...options, isNew: true }));
    if (savesToCache) {
      void this.services.cache.cacheReplyJson(CACHE_KEY, messageToJsonMap(QueryMapHomeReplySchema, reply));
    }
    return reply.userList.length > 0 ? 'found' : 'nobody';
  }

  private async fetch(region: MapRegion): Promise<QueryMapHomeReply | undefined> {
    this.hasFailed = false;
    await this.filter.restore();
    const request = Search.queryMapHome({ ...region, ...this.filter.requestFields });
    this.latestRequest = request;
    const reply = await this.profiles.mergeReply(request, ({ userList }) => userList);
    runInAction(() => {
      if (request === this.latestRequest) this.hasFailed = !reply;
    });
    return reply;
  }

  /** Shows or hides the people or the places on the map. Returns false instead of hiding both. */
  setShown(kind: 'people' | 'places', isShown: boolean): boolean {
    const { store } = this.services;
    const isOtherKindShown = kind === 'people' ? this.showsPlaces : this.showsPeople;
    if (!isShown && !isOtherKindShown) return false;
    if (kind === 'people') {
      this.showsPeople = isShown;
      void store.setBool('is_hidden_user', !isShown);
    } else {
      this.showsPlaces = isShown;
      void store.setBool('is_hidden_club', !isShown);
    }
    return true;
  }

  private get maxMarkers(): number {
    return maxMarkers(this.services.store.getDouble('device_memory_level'));
  }

  private merge(reply: QueryMapHomeReply, options: MergeOptions): void {
    this.isOutdated = false;
    // The merged lists start with the markers outside the region, so `slice` removes those markers first.
    this.people = mergePeople(this.people, reply, options).slice(-this.maxMarkers);
    this.places = mergePlaces(this.places, reply, options).slice(-MAX_PLACES);
  }
}
