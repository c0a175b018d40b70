import type { UserInfo } from '@/api/schema/gen/search/v1/search_pb';

export interface NearbyPerson {
  userId: number;
  /**
   * The number of the pin (an extra position on the map) at which this person is shown. 0 if they are shown
   * at their own position.
   */
  pinNumber: number;
}

export const toNearbyPerson = ({ userId, shadowNumber }: UserInfo): NearbyPerson => ({
  userId,
  pinNumber: shadowNumber,
});
