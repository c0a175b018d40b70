import type { CityCode } from '@/api/schema/gen/track/v1/track_pb';

/** A province of the mainland or a country, by its Chinese name. */
export type Region = Pick<CityCode, 'name' | 'adminCode'>;
