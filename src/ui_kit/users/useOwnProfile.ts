import { useServices } from '@/app/services';

/** Returns the signed-in user's profile, which is newer than its copies in lists, if `userId` is theirs. */
export function useOwnProfile(userId: number) {
  const { profile } = useServices().currentUser;
  return userId !== 0 && userId === profile.userId ? profile : undefined;
}
