import { useServices } from '@/app/services';

/**
 * Returns the profile of the signed-in user if `userId` is theirs, so that a changed name or avatar shows everywhere.
 */
export function useOwnProfile(userId: number) {
  const { profile } = useServices().currentUser;
  return userId !== 0 && userId === profile.userId ? profile : undefined;
}
