import { ofSession } from '@/app/session/Session';
import { NearbyFilter } from './NearbyFilter';
import { Pins } from './pins/Pins';

export const nearbyFilterOf = ofSession((services) => new NearbyFilter(services));
export const pinsOf = ofSession((services) => new Pins(services));
