import { useServices } from '@/app/services';

/** Returns the signed-in user's profile if `userId` is theirs. It is more recent than its copies in lists. */
export function useOwnProfile(userId: number) {
  const { profile } = useServices().currentUser;
  return userId !== 0 && userId === profile.userId ? profile : undefined;
}
