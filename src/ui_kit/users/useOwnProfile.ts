import { useServices } from '@/app/services';

/** Returns the profile of the signed-in user if `userId` is theirs. It is newer than other copies. */
export function useOwnProfile(userId: number) {
  const { profile } = useServices().currentUser;
  return userId !== 0 && userId === profile.userId ? profile : undefined;
}
