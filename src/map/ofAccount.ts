import type { Services } from '@/app/services';
import { NearbyFilter } from './NearbyFilter';
import { Pins } from './pins/Pins';

/** One for each account that is signed in, made when it is first needed. */
function ofAccount<Part>(create: (services: Services) => Part): (services: Services) => Part {
  const parts = new WeakMap<Services, Part>();
  return (services) => {
    const known = parts.get(services);
    if (known) return known;
    const made = create(services);
    parts.set(services, made);
    services.currentUser.onLogout(() => parts.delete(services));
    return made;
  };
}

export const nearbyFilterOf = ofAccount((services) => new NearbyFilter(services));
export const pinsOf = ofAccount((services) => new Pins(services));
