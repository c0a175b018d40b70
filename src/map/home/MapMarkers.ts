import { makeAutoObservable, runInAction } from 'mobx';
import { messageToJsonMap } from '@/api/client/protoJson';
import { isDefaultAvatar, type MapRegion, Search } from '@/api/client/search';
import {
  type ClubMeta,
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

const CACHE_KEY = 'map_marker_list';
const MAX_PLACES = 100;
/** While people are shown, there is only room for the newest places. */
const MAX_PLACES_BESIDE_PEOPLE = 15;

interface OnMap extends Position {
  /** Found while the map was open, not restored from the cache. New markers appear with an animation. */
  isNew: boolean;
}

export interface MapPerson extends OnMap {
  userId: number;
  /** The pin that shows this person here. 0 if this is their own position. */
  pinNumber: number;
}

export interface MapPlace extends OnMap {
  place: ClubMeta;
}

/** How a response is merged into the markers. */
interface MergeOptions {
  region: MapRegion;
  isNew: boolean;
  /** Moves people who are already on the map to their current position. */
  updatesPositions: boolean;
}

/** The people and places on the map. Keeps all that were found so far, and selects those that there is room to show. */
export class MapMarkers {
  showsPeople: boolean;
  showsPlaces: boolean;
  /** At a lower zoom, fewer people are shown, so that they don't overlap. */
  zoom = 13;
  /** Whether the latest request has failed. */
  hasFailed = false;
  private people: readonly MapPerson[] = [];
  private places: readonly MapPlace[] = [];
  /** Increases when the filter changes. Responses for an earlier filter are ignored. */
  private generation = 0;
  /** The markers come from the cache or are hours old. The next response replaces all of them. */
  private isOutdated = false;

  constructor(
    private readonly services: Pick<Services, 'cache' | 'store'>,
    private readonly filter: NearbyFilter,
    private readonly known: People,
  ) {
    this.showsPeople = !services.store.getBool('is_hidden_user');
    this.showsPlaces = !services.store.getBool('is_hidden_club');
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get shownPeople(): readonly MapPerson[] {
    if (!this.showsPeople) return [];
    const people = this.people.filter(({ userId }) => !this.known.isHidden(userId));
    return declutterPeople(people, this.zoom);
  }

  get shownPlaces(): readonly MapPlace[] {
    if (!this.showsPlaces) return [];
    const limit = this.showsPeople ? MAX_PLACES_BESIDE_PEOPLE : this.maxPeople;
    return spreadPlaces(this.places.slice(-limit), this.zoom);
  }

  /** Shows the cached markers of the last visit. */
  async restore(): Promise<void> {
    const cached = await this.services.cache.readMessage(CACHE_KEY, QueryMapHomeReplySchema);
    if (!cached || this.people.length > 0) return;
    for (const user of cached.userList) this.known.merge(user, FROM_CACHE);
    runInAction(() => {
      this.add(cached, { region: everywhere, isNew: false, updatesPositions: false });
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

  /** Loads the people and places of a region. Resolves to false if nobody is there, so that callers can widen it. */
  async load(region: MapRegion, { savesToCache = false, updatesPositions = false } = {}): Promise<boolean> {
    const { generation } = this;
    this.hasFailed = false;
    await this.filter.restore();
    const request = Search.queryMapHome({ ...region, ...this.filter.requestFields });
    const reply = await this.known.mergeReply(request, ({ userList }) => userList);
    runInAction(() => {
      this.hasFailed = !reply;
    });
    if (!reply || generation !== this.generation) return true;
    const options = this.isOutdated
      ? { region: everywhere, updatesPositions: true }
      : { region, updatesPositions };
    runInAction(() => this.add(reply, { ...options, isNew: true }));
    if (savesToCache) {
      void this.services.cache.cacheReplyJson(CACHE_KEY, messageToJsonMap(QueryMapHomeReplySchema, reply));
    }
    return reply.userList.length > 0;
  }

  /** Shows or hides people or places. Returns false if that would hide both. */
  setShown(kind: 'people' | 'places', isShown: boolean): boolean {
    const others = kind === 'people' ? this.showsPlaces : this.showsPeople;
    if (!isShown && !others) return false;
    if (kind === 'people') this.showsPeople = isShown;
    else this.showsPlaces = isShown;
    void this.services.store.setBool(kind === 'people' ? 'is_hidden_user' : 'is_hidden_club', !isShown);
    return true;
  }

  private get maxPeople(): number {
    return maxPeople(this.services.store.getDouble('device_memory_level'));
  }

  private add({ userList, clubList }: QueryMapHomeReply, options: MergeOptions): void {
    this.isOutdated = false;
    this.addPeople(userList, options);
    this.addPlaces(clubList, options);
  }

  /**
   * Merges the people of a response. Those who were in its region but are missing now have left, and are removed. Those
   * who are still there keep their position, so that markers don't jump, unless `updatesPositions` is set. People
   * outside the region come first in the list, because the limit removes the first ones.
   */
  private addPeople(users: readonly UserMeta[], { region, isNew, updatesPositions }: MergeOptions): void {
    const knownIds = new Set(this.people.map(({ userId }) => userId));
    const pins = new Map(users.map(({ userId, shadowNumber }) => [userId, shadowNumber]));
    const elsewhere = this.people.filter((person) => !isWithin(region, person) && !pins.has(person.userId));
    const here = this.people.filter(
      (person) =>
        !updatesPositions && isWithin(region, person) && pins.get(person.userId) === person.pinNumber,
    );
    const newPeople = users.filter(
      (user, index) =>
        !isDefaultAvatar(user) &&
        users.findIndex(({ userId }) => userId === user.userId) === index &&
        !here.some((known) => known.userId === user.userId),
    );
    const people = newPeople.map(({ lat, lng, userId, shadowNumber }) => ({
      latitude: lat,
      longitude: lng,
      isNew: isNew && !knownIds.has(userId),
      userId,
      pinNumber: shadowNumber,
    }));
    this.people = [...elsewhere, ...here, ...people].slice(-this.maxPeople);
  }

  /** Merges the places of a response. Known ones get their current data, and closed ones are removed. */
  private addPlaces(list: readonly ClubMeta[], { region, isNew }: MergeOptions): void {
    const placesById = new Map(list.map((place) => [place.id, place]));
    const isHere = (shown: MapPlace) => placesById.has(shown.place.id) || isWithin(region, shown);
    const elsewhere = this.places.filter((shown) => !isHere(shown));
    const here = this.places.filter(isHere).flatMap((shown) => {
      const place = placesById.get(shown.place.id);
      placesById.delete(shown.place.id);
      return place ? asPlace(place, shown.isNew) : [];
    });
    const newPlaces = [...placesById.values()].map((place) => asPlace(place, isNew));
    this.places = [...elsewhere, ...here, ...newPlaces].slice(-MAX_PLACES);
  }
}

const asPlace = (place: ClubMeta, isNew: boolean): MapPlace => ({
  latitude: place.lat,
  longitude: place.lng,
  isNew,
  place,
});

const everywhere: MapRegion = { latMin: -90, latMax: 90, lngMin: -180, lngMax: 180 };

const isWithin = ({ latMin, latMax, lngMin, lngMax }: MapRegion, { latitude, longitude }: Position) =>
  latitude >= latMin && latitude <= latMax && longitude >= lngMin && longitude <= lngMax;
