import type { Position } from '@/device/positioning';
import { DebouncedSearch } from '@/ui_kit/inputs/DebouncedSearch';
import { distanceBetween } from '../distances';
import { isInChina, isOnEarth } from './coordinates';
import { type FoundPlace, searchChina, searchWorld } from './placeServices';

/** In ms: a map that was moved is soon moved on. */
const PAUSE = 2000;

/** Without a text, whatever lies around the point. */
interface PlaceQuery {
  text: string;
  around: Position;
}

export type PlaceSearch = DebouncedSearch<PlaceQuery, readonly FoundPlace[]>;

export const makePlaceSearch = (): PlaceSearch => new DebouncedSearch(findPlaces, PAUSE);

async function findPlaces({ text, around }: PlaceQuery): Promise<readonly FoundPlace[] | undefined> {
  const ask = isInChina(around) ? searchChina : searchWorld;
  const found = await ask(text.trim(), around).catch(() => undefined);
  return found?.map((place) => withDistance(place, around));
}

function withDistance({ position, ...place }: FoundPlace, around: Position): FoundPlace {
  if (!position || !isOnEarth(position)) return place;
  return { ...place, position, distance: distanceBetween(around, position) };
}
