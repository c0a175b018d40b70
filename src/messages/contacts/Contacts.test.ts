/*
 * Tests that `Contacts` keeps a saved value when replies arrive late or get lost. Each test opens
 * an app in a fresh simulated world and disturbs its calls, by a network fault or by an
 * interceptor.
 */
import { create } from '@bufbuild/protobuf';
import { Code, ConnectError, type Interceptor } from '@connectrpc/connect';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { UserContactItemWithIconSchema } from '@/api/schema/gen/user/v1/user_pb';
import { AppWorld } from '@/im/service/testWorld';
import { Contacts } from './Contacts';

let world: AppWorld;
beforeEach(async () => {
  world = await AppWorld.start();
});
afterEach(() => world.end());

it('a contact that was just changed stays so when an older answer comes late', async () => {
  const { network, services } = await world.openApp(world.person('安'));
  const contacts = new Contacts(services);
  await contacts.ready();
  const known = (type: string) => contacts.items?.find((item) => item.type === type)?.value;
  // Holds back the reply to `load`, which was made before the save and so lacks the new value.
  // Later calls get through once the fault is cleared, and `repair` then releases the outdated
  // reply last.
  network.fault = 'replies delayed';
  const loading = contacts.query.load();
  await vi.waitFor(() => expect(network.hasDelayedReplies).toBe(true));
  network.fault = undefined;
  await contacts.save(create(UserContactItemWithIconSchema, { type: 'wechat' }), 'xiaoman_99');
  network.repair();
  await loading;
  expect(known('wechat')).toBe('xiaoman_99');
});

it('a contact whose first answer got lost is saved', async () => {
  let isLost = true;
  const lose: Interceptor = (next) => async (call) => {
    const answer = await next(call);
    // The call has already reached the server at this point, so only its answer is lost. `isLost`
    // lets the next attempt through.
    if (call.method.name !== 'UpdateUserContact' || !isLost) return answer;
    isLost = false;
    throw new ConnectError('', Code.DeadlineExceeded);
  };
  const { services } = await world.openApp(world.person('安'), { interceptors: [lose] });
  const wechat = create(UserContactItemWithIconSchema, { type: 'wechat' });
  expect(await new Contacts(services).save(wechat, 'xiaoman_99')).toBe(true);
});
