import type { CityCode } from '@/api/schema/gen/track/v1/track_pb';

/** A country, or a province of mainland China. `name` is the Chinese name. */
export type Region = Pick<CityCode, 'name' | 'adminCode'>;

/** The maximum number of places on the City tab. A separate page lists all places of the region. */
export const CITY_TAB_PLACES = 5;
