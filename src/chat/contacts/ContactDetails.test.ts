/*
 * Tests how `ContactDetails` saves a change when the network misbehaves: once with a slow reply
 * that overlaps the save, and once with a reply that gets lost. Each test opens the app in a fresh
 * world, which is ended afterwards.
 */
import { create } from '@bufbuild/protobuf';
import { Code, ConnectError, type Interceptor } from '@connectrpc/connect';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { UserContactItemWithIconSchema } from '@/api/schema/gen/user/v1/user_pb';
import { AppWorld } from '@/test/testWorld';
import { ContactDetails } from './ContactDetails';

let world: AppWorld;
beforeEach(async () => {
  world = await AppWorld.start();
});
afterEach(() => world.end());

it('changed contact details aren’t overwritten by an outdated response', async () => {
  const { network, services } = await world.openApp(world.person('安'));
  const contacts = new ContactDetails(services);
  await contacts.ready();
  const savedValue = (type: string) => contacts.items?.find((item) => item.type === type)?.value;
  network.fault = 'replies delayed';
  const loading = contacts.query.load();
  // The load must already have its reply held back before the save starts. Otherwise the reply
  // might contain the new value and the test would prove nothing.
  await vi.waitFor(() => expect(network.hasDelayedReplies).toBe(true));
  // Lets the save finish while the older load is still waiting.
  network.fault = undefined;
  await contacts.save(create(UserContactItemWithIconSchema, { type: 'wechat' }), 'xiaoman_99');
  network.repair();
  await loading;
  expect(savedValue('wechat')).toBe('xiaoman_99');
});

it('contact details are saved by a retry if the first response is lost', async () => {
  let losesResponse = true;
  const loseFirstResponse: Interceptor = (next) => async (call) => {
    // The call goes through first, so the server has processed the update by the time the error is
    // thrown. Only the first such update fails.
    const response = await next(call);
    if (call.method.name !== 'UpdateUserContact' || !losesResponse) return response;
    losesResponse = false;
    throw new ConnectError('', Code.DeadlineExceeded);
  };
  const { services } = await world.openApp(world.person('安'), { interceptors: [loseFirstResponse] });
  const wechat = create(UserContactItemWithIconSchema, { type: 'wechat' });
  expect(await new ContactDetails(services).save(wechat, 'xiaoman_99')).toBe(true);
});
