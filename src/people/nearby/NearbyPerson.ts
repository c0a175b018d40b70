import type { UserInfo } from '@/api/schema/gen/search/v1/search_pb';

export interface NearbyPerson {
  userId: number;
  /** The pin that shows this person here. 0 if this is their own position. */
  pinNumber: number;
}

export const toNearbyPerson = ({ userId, shadowNumber }: UserInfo): NearbyPerson => ({
  userId,
  pinNumber: shadowNumber,
});
