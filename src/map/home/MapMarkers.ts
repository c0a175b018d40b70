import { makeAutoObservable, runInAction } from 'mobx';
import { messageToJsonMap } from '@/api/client/protoJson';
import { isDefaultAvatar, type MapRegion, Search } from '@/api/client/search';
import {
  type QueryMapHomeReply,
  QueryMapHomeReplySchema,
  type UserMeta,
} from '@/api/schema/gen/search/v1/search_pb';
import type { Services } from '@/app/services';
import { FROM_CACHE } from '@/app/sync/logicalClock';
import type { Position } from '@/device/positioning';
import type { People } from '@/people/People';
import type { NearbyFilter } from '../NearbyFilter';
import { declutterPeople, maxPeople, spreadPlaces } from './declutter';
import { isInRegion, wholeWorld } from './mapRegion';

const CACHE_KEY = 'map_marker_list';
const MAX_PLACES = 100;
/** While people are shown, there is only room for the newest places. */
const MAX_PLACES_BESIDE_PEOPLE = 15;

interface MapItem extends Position {
  /** Whether the marker was found while the map was open. Such markers appear with an animation. */
  isNew: boolean;
}

export interface MapPerson extends MapItem {
  userId: number;
  /** The pin that shows this person here. 0 if this is their own position. */
  pinNumber: number;
}

export interface MapPlace extends MapItem {
  id: number;
  logoUrl: string;
}

/** How a response is merged into the markers. */
interface MergeOptions {
  region: MapRegion;
  isNew: boolean;
  /** Moves people who are already on the map to their current position. */
  updatesPositions: boolean;
}

/** Stores all people and places that were found so far, and selects those that fit on the map. */
export class MapMarkers {
  showsPeople: boolean;
  showsPlaces: boolean;
  /** At a lower zoom, fewer people are shown, so that they don't overlap. */
  zoom = 13;
  hasFailed = false;
  private people: readonly MapPerson[] = [];
  private places: readonly MapPlace[] = [];
  /** Increases when the filter changes. Responses for an earlier filter are ignored. */
  private generation = 0;
  /**
   * Whether the markers come from the cache or are hours old. The next response then replaces all of them.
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
    const limit = this.showsPeople ? MAX_PLACES_BESIDE_PEOPLE : this.maxPeople;
    return spreadPlaces(this.places.slice(-limit), this.zoom);
  }

  setZoom(zoom: number): void {
    this.zoom = zoom;
  }

  /** Shows the cached markers of the last visit. */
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

  clearPeople(): void {
    this.generation++;
    this.people = [];
  }

  /** Loads the people and places of a region. Resolves to true if nobody is there. */
  async load(region: MapRegion, { savesToCache = false, updatesPositions = false } = {}): Promise<boolean> {
    const { generation } = this;
    this.hasFailed = false;
    await this.filter.restore();
    const request = Search.queryMapHome({ ...region, ...this.filter.requestFields });
    const reply = await this.profiles.mergeReply(request, ({ userList }) => userList);
    runInAction(() => {
      this.hasFailed = !reply;
    });
    if (!reply || generation !== this.generation) return false;
    const options = this.isOutdated
      ? { region: wholeWorld, updatesPositions: true }
      : { region, updatesPositions };
    runInAction(() => this.merge(reply, { ...options, isNew: true }));
    if (savesToCache) {
      void this.services.cache.cacheReplyJson(CACHE_KEY, messageToJsonMap(QueryMapHomeReplySchema, reply));
    }
    return reply.userList.length === 0;
  }

  /** Shows or hides people or places. Returns false if that would hide both. */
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

  private get maxPeople(): number {
    return maxPeople(this.services.store.getDouble('device_memory_level'));
  }

  /**
   * Adds the people and places of a response, and removes those
   * that are missing in it although they were in its region.
   */
  private merge({ userList, clubList }: QueryMapHomeReply, options: MergeOptions): void {
    this.isOutdated = false;
    this.mergePeople(userList, options);
    this.mergePlaces(clubList, options);
  }

  private mergePeople(users: readonly UserMeta[], { region, isNew, updatesPositions }: MergeOptions): void {
    const usersById = new Map<number, UserMeta>();
    for (const user of users) if (!usersById.has(user.userId)) usersById.set(user.userId, user);

    const outside = this.people.filter(
      (person) => !isInRegion(region, person) && !usersById.has(person.userId),
    );
    // People who are still there keep their position, so that their markers don't jump.
    const unchanged = this.people.filter(
      (person) =>
        !updatesPositions &&
        isInRegion(region, person) &&
        usersById.get(person.userId)?.shadowNumber === person.pinNumber,
    );
    const unchangedIds = new Set(unchanged.map(({ userId }) => userId));
    const previousIds = new Set(this.people.map(({ userId }) => userId));
    const updated = [...usersById.values()]
      .filter((user) => !unchangedIds.has(user.userId) && !isDefaultAvatar(user))
      .map(({ userId, shadowNumber, lat, lng }) => ({
        userId,
        pinNumber: shadowNumber,
        latitude: lat,
        longitude: lng,
        isNew: isNew && !previousIds.has(userId),
      }));
    // If there are too many, the people outside the region are removed first.
    this.people = [...outside, ...unchanged, ...updated].slice(-this.maxPeople);
  }

  private mergePlaces(clubs: QueryMapHomeReply['clubList'], { region, isNew }: MergeOptions): void {
    const placesById = new Map(
      clubs.map(({ id, logoUrl, lat, lng }) => [id, { id, logoUrl, latitude: lat, longitude: lng }]),
    );
    const outside = this.places.filter((place) => !isInRegion(region, place) && !placesById.has(place.id));
    const updated = this.places.flatMap(({ id, isNew }) => {
      const place = placesById.get(id);
      return place ? { ...place, isNew } : [];
    });
    const previousIds = new Set(this.places.map(({ id }) => id));
    const added = [...placesById.values()]
      .filter(({ id }) => !previousIds.has(id))
      .map((place) => ({ ...place, isNew }));
    this.places = [...outside, ...updated, ...added].slice(-MAX_PLACES);
  }
}
