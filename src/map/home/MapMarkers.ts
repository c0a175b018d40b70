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
import { declutterPeople, mostPeople, spreadPlaces } from './declutter';

const CACHED = 'map_marker_list';
const MAX_PLACES = 100;
/** Beside people, only the newest places have room. */
const PLACES_BESIDE_PEOPLE = 15;

interface OnMap extends Position {
  /** It has come while the user watches, not with what the map showed last. */
  isNew: boolean;
}

export interface MapPerson extends OnMap {
  userId: number;
  /** The pin through which he is seen here, or 0. */
  shadowNumber: number;
}

export interface MapPlace extends OnMap {
  place: ClubMeta;
}

/** What an answer is about. */
interface Scope {
  region: MapRegion;
  isNew: boolean;
  /** Whoever has walked on stands where he is now. */
  isRenewed: boolean;
}

/** Who and what is on the map: everything found so far, that out of sight first, and of it what has room. */
export class MapMarkers {
  showsPeople: boolean;
  showsPlaces: boolean;
  /** Where people would stand on each other, the first one stands alone until the map is nearer. */
  zoom = 13;
  /** Nobody could say who is in sight. */
  hasFailed = false;
  private people: readonly MapPerson[] = [];
  private places: readonly MapPlace[] = [];
  /** People who were found by another filter don't belong here. */
  private round = 0;
  /** Of the last run, or of hours ago: where they are now, or whether they still show it, nobody has told. */
  private areOld = false;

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
    const most = this.showsPeople ? PLACES_BESIDE_PEOPLE : this.mostPeople;
    return spreadPlaces(this.places.slice(-most), this.zoom);
  }

  /** What the map showed last. */
  async restore(): Promise<void> {
    const cached = await this.services.cache.readMessage(CACHED, QueryMapHomeReplySchema);
    if (!cached || this.people.length > 0) return;
    for (const user of cached.userList) this.known.merge(user, FROM_CACHE);
    runInAction(() => {
      this.add(cached, { region: everywhere, isNew: false, isRenewed: false });
      this.areOld = true;
    });
  }

  /** The first answer takes the place of all that is there, also out of sight. */
  expire(): void {
    this.areOld = true;
  }

  forgetPeople(): void {
    this.round++;
    this.people = [];
  }

  /** Finds out who and what is in a region. Answers whether that is the end of it: somebody is there, or it failed. */
  async load(region: MapRegion, { isKept = false, isAnew = false } = {}): Promise<boolean> {
    const { round } = this;
    this.hasFailed = false;
    await this.filter.restore();
    const request = Search.queryMapHome({ ...region, ...this.filter.criteria });
    const reply = await this.known.mergeReply(request, ({ userList }) => userList);
    runInAction(() => {
      this.hasFailed = !reply;
    });
    if (!reply || round !== this.round) return true;
    const scope = this.areOld ? { region: everywhere, isRenewed: true } : { region, isRenewed: isAnew };
    runInAction(() => this.add(reply, { ...scope, isNew: true }));
    if (isKept) {
      void this.services.cache.cacheReplyJson(CACHED, messageToJsonMap(QueryMapHomeReplySchema, reply));
    }
    return reply.userList.length > 0;
  }

  /** One of both stays. */
  setShown(kind: 'people' | 'places', isShown: boolean): boolean {
    const others = kind === 'people' ? this.showsPlaces : this.showsPeople;
    if (!isShown && !others) return false;
    if (kind === 'people') this.showsPeople = isShown;
    else this.showsPlaces = isShown;
    void this.services.store.setBool(kind === 'people' ? 'is_hidden_user' : 'is_hidden_club', !isShown);
    return true;
  }

  private get mostPeople(): number {
    return mostPeople(this.services.store.getDouble('device_memory_level'));
  }

  private add({ userList, clubList }: QueryMapHomeReply, scope: Scope): void {
    this.areOld = false;
    this.addPeople(userList, scope);
    this.addPlaces(clubList, scope);
  }

  /**
   * Whoever isn't named any more has left the region or hidden himself. The others stay as they are, since markers don't
   * jump, until the region is renewed: then they stand where they are now. Whoever stood elsewhere has come here, or is
   * seen at a pin. Where there isn't room for all, the last ones stay: they are here.
   */
  private addPeople(users: readonly UserMeta[], { region, isNew, isRenewed }: Scope): void {
    const before = new Set(this.people.map(({ userId }) => userId));
    const pins = new Map(users.map(({ userId, shadowNumber }) => [userId, shadowNumber]));
    const elsewhere = this.people.filter((person) => !isWithin(region, person) && !pins.has(person.userId));
    const here = this.people.filter(
      (person) => !isRenewed && isWithin(region, person) && pins.get(person.userId) === person.shadowNumber,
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
      isNew: isNew && !before.has(userId),
      userId,
      shadowNumber,
    }));
    this.people = [...elsewhere, ...here, ...people].slice(-this.mostPeople);
  }

  /** A place looks as it does now. Closed ones go, and the last ones stay, as people do. */
  private addPlaces(list: readonly ClubMeta[], { region, isNew }: Scope): void {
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
