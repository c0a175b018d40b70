import type { CityCode } from '@/api/schema/gen/track/v1/track_pb';

/** A province of mainland China or another country. `name` is the Chinese name. */
export type Region = Pick<CityCode, 'name' | 'adminCode'>;

/** The City tab shows up to this many places of a region. A separate page lists all of them. */
export const CITY_TAB_PLACES = 5;
