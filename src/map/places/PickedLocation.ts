import type { Position } from '@/device/positioning';

/** The user's position and the name that they have chosen for it, or `hiddenLocation`. */
export interface PickedLocation extends Position {
  address: string;
}

/**
 * Used if the user hides their location. The coordinates are 0, because real ones would reveal how far away
 * the user is.
 */
export const hiddenLocation: PickedLocation = { address: '', latitude: 0, longitude: 0 };
