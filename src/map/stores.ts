/*
 * Wraps the constructors of the nearby filter and the pins in `sessionScoped`, which supplies the
 * services.
 */
import { sessionScoped } from '@/app/session/sessionScoped';
import { NearbyFilter } from './NearbyFilter';
import { Pins } from './pins/Pins';

export const nearbyFilterOf = sessionScoped((services) => new NearbyFilter(services));
export const pinsOf = sessionScoped((services) => new Pins(services));
