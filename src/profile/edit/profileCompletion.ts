/*
 * Calculates the completion of a profile from its filled fields, its album photos and its bio.
 */
import type { GetInfoReply } from '@/api/schema/gen/user/v1/user_pb';

const NEW_PROFILE_PERCENT = 5;
const PERCENT_PER_FIELD = 5;
const MAX_COUNTED_PHOTOS = 4;

/** Returns how complete a profile is, as a percentage. */
export function profileCompletion(profile: GetInfoReply, albumPhotos: number): number {
  const { height, weight, bodyType, bloodType, role, relationship, industry, mbti } = profile;
  const { friendshipPurpose, likeBodyType, language, district, hometown, intro } = profile;
  // A number that is 0, an empty text and an undefined value are falsy and count as not filled.
  // Lists are represented by their length, because an empty array would be truthy.
  const filledFieldCount = [
    height,
    weight,
    bodyType,
    bloodType,
    role,
    relationship,
    industry,
    mbti,
    friendshipPurpose.length,
    likeBodyType.length,
    language.length,
    district,
    hometown,
  ].filter(Boolean).length;
  const countedPhotos = Math.min(albumPhotos, MAX_COUNTED_PHOTOS);
  // A bio counts as much as two other fields.
  const bioFields = intro ? 2 : 0;
  // With 13 fields, 4 photos and a bio this is 5 + 5 × (13 + 4 + 2) = 100. A further field needs
  // other weights to keep that maximum.
  return NEW_PROFILE_PERCENT + PERCENT_PER_FIELD * (filledFieldCount + countedPhotos + bioFields);
}
