import { makeAutoObservable, runInAction } from 'mobx';
import type { Position } from '@/device/positioning';
import { distanceBetween } from '../distances';
import { isInChina, isOnEarth } from './coordinates';
import { type FoundPlace, searchChina, searchWorld } from './placeServices';

/** Whoever still types or moves the map is about to ask for something else. */
const DEBOUNCE = 2000;

/** Places around a point, or by what somebody typed. Debounced while he types; of several searches that race, the last one counts. */
export class PlaceSearch {
  places: readonly FoundPlace[] = [];
  isSearching = false;
  failed = false;
  private timer?: ReturnType<typeof setTimeout>;
  private round = 0;

  constructor() {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** Forgets what a search under way may still bring. */
  stop(): void {
    clearTimeout(this.timer);
    this.round++;
    this.isSearching = false;
  }

  /** Once no other search has been asked for in the meantime. */
  searchSoon(text: string, around: Position): Promise<boolean> {
    this.stop();
    this.isSearching = true;
    return new Promise((resolve) => {
      this.timer = setTimeout(() => resolve(this.search(text, around)), DEBOUNCE);
    });
  }

  /** False when another one took its place. */
  async search(text: string, around: Position): Promise<boolean> {
    this.stop();
    this.isSearching = true;
    const { round } = this;
    const ask = isInChina(around) ? searchChina : searchWorld;
    const found = await ask(text.trim(), around).catch(() => undefined);
    if (round !== this.round) return false;
    runInAction(() => {
      this.isSearching = false;
      this.failed = !found;
      this.places = (found ?? []).map((place) => withDistance(place, around));
    });
    return true;
  }
}

function withDistance({ position, ...place }: FoundPlace, around: Position): FoundPlace {
  if (!position || !isOnEarth(position)) return place;
  return { ...place, position, distance: distanceBetween(around, position) };
}
