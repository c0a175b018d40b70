import { makeAutoObservable, runInAction } from 'mobx';
import type { MapRegion } from '@/api/client/search';
import type { QueryMapHomeReply } from '@/api/schema/gen/search/v1/search_pb';
import type { Services } from '@/app/services';
import { FROM_CACHE } from '@/app/sync/logicalClock';
import type { People } from '@/people/People';
import { declutterPeople, maxMarkers, spreadPlaces } from './declutter';
import { wholeWorld } from './mapRegion';
import {
  type MapPerson,
  type MapPlace,
  type MergePeopleOptions,
  mergePeople,
  mergePlaces,
} from './mergeMarkers';

export const DEFAULT_ZOOM = 13;
const MAX_PLACES = 100;
/** While the map also shows people, it shows only the newest places, so that it doesn't get too crowded. */
const MAX_PLACES_BESIDE_PEOPLE = 15;
/** Smaller changes of the zoom don't change which markers overlap. */
const MIN_ZOOM_CHANGE = 0.05;
const ZOOM_DEBOUNCE_MS = 200;

/**
 * Stores all people and places that `MarkerLoader` has found so far, and selects those that fit on the map.
 */
export class MapMarkers {
  showsPeople: boolean;
  showsPlaces: boolean;
  /** At a lower zoom, fewer people are shown, so that they don't overlap. */
  private zoom = DEFAULT_ZOOM;
  private zoomTimer?: ReturnType<typeof setTimeout>;
  private people: readonly MapPerson[] = [];
  private places: readonly MapPlace[] = [];
  /**
   * Whether the markers come from the cache or are hours old. If so, the next response replaces all of them.
   */
  private isOutdated = false;

  constructor(
    private readonly services: Pick<Services, 'store'>,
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

  /** Adds the people and places that were found in a region, and removes those that are no longer there. */
  merge(reply: QueryMapHomeReply, region: MapRegion, { updatesPositions = false } = {}): void {
    const options = this.isOutdated
      ? { region: wholeWorld, updatesPositions: true }
      : { region, updatesPositions };
    this.isOutdated = false;
    this.apply(reply, { ...options, isCached: false });
  }

  /** Shows the cached people and places until `merge` is called. */
  showCached(cached: QueryMapHomeReply): void {
    if (this.people.length > 0) return;
    for (const user of cached.userList) this.profiles.merge(user, FROM_CACHE);
    this.apply(cached, { region: wholeWorld, isCached: true, updatesPositions: false });
    this.isOutdated = true;
  }

  /** Makes the next response replace all markers, even those outside its region. */
  expire(): void {
    this.isOutdated = true;
  }

  clearPeople(): void {
    this.people = [];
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

  private apply(reply: QueryMapHomeReply, options: MergePeopleOptions): void {
    // The merged lists start with the markers outside the region, so `slice` removes those markers first.
    this.people = mergePeople(this.people, reply, options).slice(-this.maxMarkers);
    this.places = mergePlaces(this.places, reply, options).slice(-MAX_PLACES);
  }
}
