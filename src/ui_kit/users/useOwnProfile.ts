import { useServices } from '@/app/services';

/** The signed-in user's own profile, if this is he: wherever he is shown, his newest name and picture are. */
export function useOwnProfile(userId: number) {
  const { profile } = useServices().currentUser;
  return userId !== 0 && userId === profile.userId ? profile : undefined;
}
