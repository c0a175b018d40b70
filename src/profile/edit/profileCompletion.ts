import type { GetInfoReply } from '@/api/schema/gen/user/v1/user_pb';

const PART = 5;
const PHOTOS = 4;

/** How much of his profile somebody has filled in, in percent. */
export function profileCompletion(profile: GetInfoReply, albumPhotos: number): number {
  const { height, weight, bodyType, bloodType, role, relationship, industry, mbti } = profile;
  const { friendshipPurpose, likeBodyType, language, district, hometown, intro } = profile;
  const told = [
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
  const photos = Math.min(albumPhotos, PHOTOS);
  return PART * (1 + told + photos + (intro ? 2 : 0));
}
