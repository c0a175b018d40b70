import { runInAction, when } from 'mobx';
import { User } from '@/api/client/user';
import type { Services } from '@/app/services';

type Needed = Pick<Services, 'store' | 'location' | 'currentUser'>;

/**
 * Locates the user if they have agreed to it. For a new account,
 * the first known position is sent to the server.
 */
export async function locateUser({ store, location, currentUser }: Needed): Promise<void> {
  if (store.getBool('permission_location')) await location.locate();
  if (!currentUser.firstRegister) return;
  await when(() => location.position !== undefined);
  const { latitude, longitude } = location.position!;
  if (!currentUser.firstRegister || !(await User.firstSyncUserInfo(latitude, longitude))) return;
  runInAction(() => {
    currentUser.firstRegister = false;
  });
  await store.remove('first_register');
}
