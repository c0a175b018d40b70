import { afterEach, expect, it, vi } from 'vitest';
import { navigator } from '@/app/navigation/Navigator';
import { AppWorld, eventually } from '@/im/service/testWorld';
import { followLifecycle } from './lifecycle';

vi.setConfig({ testTimeout: 30_000 });

let world: AppWorld;
afterEach(() => world.end());

it('connects an account that comes after one that left while the app was away', async () => {
  navigator.register([{ name: '/login_login_main', load: async () => ({ default: () => null }) }]);
  world = await AppWorld.start();
  const ann = world.person('安');
  const { services, im, enterState, logIn } = await world.startApp(ann);
  await services.im.ensureStarted();
  const closeRoot = followLifecycle(services);
  enterState('hidden');
  await services.currentUser.logout();
  closeRoot();
  enterState('resumed');

  await logIn(ann);
  followLifecycle(services);
  await services.im.ensureStarted();
  await eventually(() => expect(im.connection.isSessionReady()).toBe(true));
});
