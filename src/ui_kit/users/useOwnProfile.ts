import { useServices } from '@/app/services';

/**
 * Returns the signed-in user's profile if `userId` is theirs. The profile is more recent than the user's data
 * in lists.
 */
export function useOwnProfile(userId: number) {
  const { profile } = useServices().currentUser;
  return userId !== 0 && userId === profile.userId ? profile : undefined;
}
