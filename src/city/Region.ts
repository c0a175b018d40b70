import type { CityCode } from '@/api/schema/gen/track/v1/track_pb';

/** A country, or a province of mainland China. `name` is the Chinese name. */
export type Region = Pick<CityCode, 'name' | 'adminCode'>;

/** The City tab shows up to this many places of a region. A separate page lists all of them. */
export const CITY_TAB_PLACES = 5;
