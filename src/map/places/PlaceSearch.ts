import type { Position } from '@/device/positioning';
import { DebouncedSearch } from '@/ui_kit/inputs/DebouncedSearch';
import { isInChina } from './coordinates';
import { type FoundPlace, searchChina, searchWorld } from './placeServices';

/** This delay is long, because users often move a map several times in a row. */
const SEARCH_DELAY_MS = 2000;

interface PlaceQuery {
  /** If the text is empty, the search finds any places near the point. */
  text: string;
  around: Position;
}

export type PlaceSearch = DebouncedSearch<PlaceQuery, readonly FoundPlace[]>;

export const makePlaceSearch = (): PlaceSearch => new DebouncedSearch(findPlaces, SEARCH_DELAY_MS);

async function findPlaces({ text, around }: PlaceQuery): Promise<readonly FoundPlace[] | undefined> {
  const search = isInChina(around) ? searchChina : searchWorld;
  return search(text.trim(), around).catch(() => undefined);
}
