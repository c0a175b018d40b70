/*
 * Tests the block list through the whole app: each test opens the app for Ann against a simulated
 * backend, changes blocks on the server or through `People`, and checks whom the list contains.
 * Opening the app a second time in a test acts as a restart, and opening it offline shows what the
 * phone has stored. Interceptors delay, refuse or record requests, which puts a server reply at an
 * exact point between other steps. The world, the storage and the three people are created anew
 * for each test.
 */
import { Code, ConnectError, type Interceptor } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { ImUser } from '@/api/client/im';
import type { GetBlacklistReq } from '@/api/schema/gen/sns/v1/sns_pb';
import { createDeferred } from '@/app/createDeferred';
import { navigator } from '@/app/navigation/Navigator';
import type { Services } from '@/app/services';
import { TextContent } from '@/im/contents';
import { isFromBlocked } from '@/im/service/isFromBlocked';
import { AppWorld, eventually, type Person, PhoneStorage } from '@/test/testWorld';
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

/** Starts the app on Ann's phone. The data of earlier starts is still on the phone. */
const openApp = (options: Parameters<AppWorld['openApp']>[1] = {}) =>
  world.openApp(ann, { phoneStorage, ...options });

/** Returns which of the other two people are on Ann's block list. */
const blockedPeople = (services: Services) =>
  [ben, carl].filter(({ uid }) => blockListOf(services).includes(uid));

/**
 * Delays the server's block list until `release` is called. `answered` resolves when the server has sent it.
 */
function delayBlockList() {
  // Two signals in opposite directions: `answered` goes from the interceptor to the test,
  // `released` from the test to the interceptor.
  const answered = createDeferred();
  const released = createDeferred();
  const interceptor: Interceptor = (next) => async (call) => {
    // Passes the request on before waiting, so the held reply shows the server's list as it was at
    // that moment. Blocks added during the delay are missing from it.
    const reply = await next(call);
    if (call.method.name === 'GetList') {
      answered.resolve();
      // Once released, the promise stays resolved, so requests for further pages no longer wait
      // here.
      await released.promise;
    }
    return reply;
  };
  return { interceptor, answered: answered.promise, release: released.resolve };
}

describe('the block list', () => {
  it('is read from the phone’s storage until the server’s list has loaded', async () => {
    const { blocks } = world.backend.relations;
    for (const { id } of [ben, carl]) blocks.add(ann.id, id);
    // Fills the phone's storage with both people, which the second start below relies on.
    await blockListOf((await openApp()).services).refresh();

    // Changes only the server's data. The app learns of it with its next request.
    const unblockOnOtherDevice = () => blocks.remove(ann.id, ben.id);
    unblockOnOtherDevice();
    const { services } = await openApp();
    // Ben is still listed because the constructor fills `cached` from the storage before any
    // reply.
    expect(blockedPeople(services)).toEqual([ben, carl]);
    await blockListOf(services).refresh();
    // `load` finds Ben in the stored list but not in the reply, so it marks him as not blocked and
    // stores only Carl.
    expect(blockedPeople(services)).toEqual([carl]);
    expect(blockedPeople((await openApp({ offline: true })).services)).toEqual([carl]);
  });

  it('reflects the latest blocks and unblocks after the app restarts offline', async () => {
    world.backend.relations.blocks.add(ann.id, ben.id);
    const { services } = await openApp();
    await blockListOf(services).refresh();
    const people = peopleOf(services);
    // Links the two ids: `block` takes the user id, while the list is kept by IM uid and ignores
    // changes without one. Ben needs no such step, since loading the list has already put him into
    // `people`.
    people.merge({ userId: carl.id, imUid: carl.uid });
    await people.block(carl.id);
    await people.unblock(ben.id);
    // The stored list goes from [ben] to [ben, carl] with the block, and to [carl] with the
    // unblock.
    expect(blockedPeople((await openApp({ offline: true })).services)).toEqual([carl]);
  });

  it('no longer contains a person whom the user has unblocked on another device', async () => {
    const { blocks } = world.backend.relations;
    blocks.add(ann.id, ben.id);
    const { services } = await openApp();
    await blockListOf(services).refresh();
    expect(blockedPeople(services)).toEqual([ben]);
    blocks.remove(ann.id, ben.id);
    // The reply doesn't say that Ben was unblocked, it merely lacks him. Without the comparison
    // with the stored list, `people` would keep `isBlocking` from the first refresh.
    await blockListOf(services).refresh();
    expect(blockedPeople(services)).toEqual([]);
  });

  it('no longer contains a person whom the user unblocks offline', async () => {
    world.backend.relations.blocks.add(ann.id, ben.id);
    await blockListOf((await openApp()).services).refresh();
    const { services } = await openApp({ offline: true });
    expect(blockedPeople(services)).toEqual([ben]);
    const people = peopleOf(services);
    // After an offline start, only Ben's IM uid is known from the storage, so his user id has to
    // be added.
    people.merge({ userId: ben.id, imUid: ben.uid });
    // Isn't awaited, because the check below must hold at once, without an answer from the server.
    // It also depends on the `block` subscription removing Ben from `cached`, since `includes`
    // would otherwise still find him there.
    void people.unblock(ben.id);
    expect(blockedPeople(services)).toEqual([]);
  });

  it('still contains a person after a restart whom the user has blocked while the list was loading', async () => {
    const { interceptor, answered, release } = delayBlockList();
    const { services } = await openApp({ interceptors: [interceptor] });
    const loading = blockListOf(services).refresh();
    // From here on, the reply is fixed and doesn't contain Ben, so the block below is newer than
    // the list.
    await answered;
    const people = peopleOf(services);
    people.merge({ userId: ben.id, imUid: ben.uid });
    await people.block(ben.id);
    release();
    await loading;
    // When the reply [] arrives, the stored list is already [ben]. `load` tries to mark Ben as not
    // blocked, but with the time of the request, which is older than the block. So `people` still
    // has him as blocked, and the list is saved as [ben].
    expect(blockedPeople((await openApp({ offline: true })).services)).toEqual([ben]);
  });

  it('doesn’t contain a person after a restart if the server has refused to block them', async () => {
    const refuseBlocks: Interceptor = (next) => (call) => {
      // Throws instead of calling `next`, so the backend never receives the block.
      if (call.method.name === 'Add') throw new ConnectError('黑名单已满', Code.FailedPrecondition);
      return next(call);
    };
    const { services } = await openApp({ interceptors: [refuseBlocks] });
    await blockListOf(services).refresh();
    const people = peopleOf(services);
    people.merge({ userId: carl.id, imUid: carl.uid });
    // A refused block resolves to false and doesn't reject.
    expect(await people.block(carl.id)).toBe(false);
    // The offline start can only read the storage, so this shows that the refused block has left
    // no entry there.
    expect(blockedPeople((await openApp({ offline: true })).services)).toEqual([]);
  });

  it('is fetched again when the app reconnects', async () => {
    const { services, im } = await openApp();
    await services.im.ensureStarted();
    // Waits for the first sync before the server's list changes. Otherwise the first load could
    // already contain Ben, and the test would pass without a reconnect.
    await eventually(() => expect(services.im.syncCount).toBe(1));
    world.backend.relations.blocks.add(ann.id, ben.id);
    // The test never calls `refresh` itself. The new block can only arrive through the
    // `onReconnect` handler of `BlockList`.
    await im.connection.disconnect();
    await services.im.ensureStarted();
    await eventually(() => expect(blockedPeople(services)).toEqual([ben]));
  });

  it('is loaded completely, even with more than 100 blocked people', async () => {
    const { blocks } = world.backend.relations;
    const oldestBlock = Date.now() - 1000;
    // Ben is the oldest of 101 blocks. The server sends the latest blocks first, so he is alone on
    // the second page and would be missing if only one page were loaded.
    blocks.add(ann.id, ben.id, oldestBlock);
    for (let newer = 1; newer <= 100; newer++) blocks.add(ann.id, world.person().id, oldestBlock + newer);
    const pageSizes: number[] = [];
    const recordPageSize: Interceptor = (next) => (call) => {
      if (call.method.name === 'GetList') pageSizes.push((call.message as GetBlacklistReq).size);
      return next(call);
    };
    const { services } = await openApp({ interceptors: [recordPageSize] });
    await blockListOf(services).refresh();
    // Two requests: the first returns 100 people and a cursor, the second returns Ben and ends the
    // loop.
    expect(pageSizes).toEqual([100, 100]);
    expect(blockedPeople(services)).toEqual([ben]);
  });

  it('isn’t stored for the next user if it arrives after a logout', async () => {
    navigator.pages.register([{ name: '/login_login_main', load: async () => ({ default: () => null }) }]);
    world.backend.relations.blocks.add(ann.id, ben.id);
    const { interceptor, answered, release } = delayBlockList();
    const { services, logIn } = await openApp({ interceptors: [interceptor] });
    const loading = blockListOf(services).refresh();
    await answered;
    // The logout has to finish before `release`, so that the reply arrives when Ann's session has
    // already ended.
    await services.currentUser.logout({ isAccountDeleted: true });
    await logIn(carl);
    release();
    // The load ends without an error: `fetchAllImUids` sees the aborted signal and returns
    // undefined, so `load` returns before it saves.
    await loading;
    // The storage key is built from the current user when the list is saved. Without the check of
    // the signal, Ann's list would end up under Carl's id.
    expect(services.store.getStringList(`${carl.id}_blocked_im_uids`)).toEqual([]);
  });

  it('is loaded before the first messages, so that blocked people’s messages stay hidden', async () => {
    const group = { id: 'group-1', name: '周末爬山', logo: '', members: [ann.uid, ben.uid] };
    world.backend.messenger.chats.groups.put(group);
    // Sent before the app opens, so the message arrives with the first sync.
    world.backend.messenger.sendAs(ben.uid, group.id, { type: TextContent.type, text: { content: 'hi' } });
    world.backend.relations.blocks.add(ann.id, ben.id);
    const { interceptor, release } = delayBlockList();
    let isSyncAnswered = false;
    const recordSync: Interceptor = (next) => async (call) => {
      const reply = await next(call);
      // Set only after the reply is there, so the test knows that the app has the messages while
      // the block list is still held back.
      if (call.method.name === 'Sync') isSyncAnswered = true;
      return reply;
    };
    const { services, im } = await openApp({ interceptors: [interceptor, recordSync] });
    const areHidden: boolean[] = [];
    im.events.conversationsRefreshed.add('test', (conversations) => {
      // Evaluated inside the event handler, because the block list must be known at the moment the
      // conversations appear. A check at the end of the test would also pass if the list had come
      // too late.
      for (const { lastMessage } of conversations) areHidden.push(isFromBlocked(services, lastMessage!));
    });

    await im.ensureStarted();
    await eventually(() => expect(isSyncAnswered).toBe(true));
    // Gives the app time to store the messages. It must not do that before it knows the block list.
    await ImUser.getConnInfoNew();
    release();
    // Exactly one entry: if the app had shown the group before `release`, the array would start
    // with false.
    await eventually(() => expect(areHidden).toEqual([true]));
  });
});
