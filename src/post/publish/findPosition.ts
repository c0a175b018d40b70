import type { LocationService } from '@/app/location/LocationService';
import type { Position } from '@/device/positioning';

/** Publishing a post waits no longer than this for the user's position. */
const TIMEOUT_MS = 2000;

/** Locates the user if the app already has the permission. */
export async function updatePosition(location: LocationService): Promise<void> {
  if (await location.checkPermission({ mayAsk: false })) await location.locate();
}

/**
 * Returns the user's position for a new post. If the last known position is so old that the user may be in
 * another city, locates the phone first. Returns undefined if that takes too long.
 */
export async function findPosition(location: LocationService): Promise<Position | undefined> {
  if (!location.positionInCity) {
    const timeout = new Promise<void>((resolve) => setTimeout(resolve, TIMEOUT_MS));
    await Promise.race([updatePosition(location), timeout]);
  }
  return location.positionInCity;
}
