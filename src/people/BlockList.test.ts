import type { Interceptor } from '@connectrpc/connect';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { ImUser } from '@/api/client/im';
import type { GetBlacklistReq } from '@/api/schema/gen/sns/v1/sns_pb';
import { isFromBlocked } from '@/im/service/isFromBlocked';
import { AppWorld, eventually, type Person, PhoneStorage } from '@/im/service/testWorld';
import { blockListOf } from './BlockList';
import { peopleOf } from './People';

let world: AppWorld;
let phoneStorage: PhoneStorage;
let ann: Person;
let ben: Person;
let carl: Person;

beforeEach(async () => {
  world = await AppWorld.start();
  phoneStorage = new PhoneStorage();
  [ann, ben, carl] = [world.person('安'), world.person('本'), world.person('卡尔')];
});
afterEach(() => world.end());

const openApp = (options: Parameters<AppWorld['openApp']>[1] = {}) =>
  world.openApp(ann, { phoneStorage, ...options });

type Services = Awaited<ReturnType<typeof openApp>>['services'];
const areBlocked = (services: Services) => [ben, carl].map(({ uid }) => blockListOf(services).includes(uid));

it('uses the stored block list at the next start until the server answers', async () => {
  const { blocks } = world.backend.relations;
  for (const { id } of [ben, carl]) blocks.add(ann.id, id);
  await blockListOf((await openApp()).services).refresh();
  // On another device, Ann unblocks Ben.
  blocks.remove(ann.id, ben.id);
  const { services } = await openApp();
  expect(areBlocked(services)).toEqual([true, true]);
  await blockListOf(services).refresh();
  expect(areBlocked(services)).toEqual([false, true]);
  expect(areBlocked((await openApp({ offline: true })).services)).toEqual([false, true]);
});

it('adds the blocks and unblocks since the last answer to the stored block list', async () => {
  world.backend.relations.blocks.add(ann.id, ben.id);
  const { services } = await openApp();
  await blockListOf(services).refresh();
  const people = peopleOf(services);
  people.merge({ userId: carl.id, imUid: carl.uid });
  await people.block(carl.id);
  await people.unblock(ben.id);
  expect(areBlocked((await openApp({ offline: true })).services)).toEqual([false, true]);
});

it('fetches the list again when the app reconnects, because other devices may have changed it', async () => {
  const { services, im } = await openApp();
  await services.im.ensureStarted();
  await eventually(() => expect(services.im.syncCount).toBe(1));
  world.backend.relations.blocks.add(ann.id, ben.id);
  await im.connection.disconnect(false);
  await services.im.ensureStarted();
  await eventually(() => expect(areBlocked(services)).toEqual([true, false]));
});

it('fetches the block list in pages of 100 people', async () => {
  const sizes: number[] = [];
  const recordSizes: Interceptor = (next) => (call) => {
    if (call.method.name === 'GetList') sizes.push((call.message as GetBlacklistReq).size);
    return next(call);
  };
  const { services } = await openApp({ interceptors: [recordSizes] });
  await blockListOf(services).refresh();
  expect(sizes).toEqual([100]);
});

it('hides group messages of blocked people from the first sync on, even if the block list arrives late', async () => {
  const group = { id: 'group-1', name: '周末爬山', logo: '', members: [ann.uid, ben.uid] };
  world.backend.messenger.chats.groups.put(group);
  world.backend.messenger.sendAs(ben.uid, group.id, { type: 11, text: { content: 'hi' } });
  world.backend.relations.blocks.add(ann.id, ben.id);
  let isSyncAnswered = false;
  let sendBlockList = () => {};
  const delayBlockList: Interceptor = (next) => async (call) => {
    if (call.method.name === 'GetList') await new Promise<void>((resolve) => (sendBlockList = resolve));
    const reply = await next(call);
    if (call.method.name === 'Sync') isSyncAnswered = true;
    return reply;
  };
  const { services, im } = await openApp({ interceptors: [delayBlockList] });
  const areHidden: boolean[] = [];
  im.events.conversationsRefreshed.add('test', (conversations) => {
    for (const { lastMessage } of conversations) areHidden.push(isFromBlocked(services, lastMessage!));
  });
  await im.ensureStarted();
  await eventually(() => expect(isSyncAnswered).toBe(true));
  // While this request runs, the app would store the messages if it didn't wait for the block list.
  await ImUser.getConnInfoNew();
  sendBlockList();
  await eventually(() => expect(areHidden).toEqual([true]));
});
