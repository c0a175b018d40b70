import { runInAction, when } from 'mobx';
import { User } from '@/api/client/user';
import type { Services } from '@/app/services';

type Needed = Pick<Services, 'store' | 'location' | 'currentUser'>;

/**
 * Locates the user if the app has the permission. For a new account, sends the first known position to the
 * server.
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
