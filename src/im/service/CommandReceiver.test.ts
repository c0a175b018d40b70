/*
 * Runs the app against a simulated backend and checks which server commands the phone executes,
 * skips or repeats. Most tests let things happen on the server while the phone is offline, connect
 * it, wait until its saved progress has reached the newest command, and then compare the app's
 * state. Whether the phone counts as new decides the outcome: it skips stored commands until a
 * first sync has been recorded in its storage, so tests about missed commands finish that sync
 * before they disconnect.
 */
import { Code, ConnectError, type Interceptor } from '@connectrpc/connect';
import { describe, expect, it, vi } from 'vitest';
import { CmdType, Message } from '@/api/schema/gen/im/v1/im_pb';
import { Wechat } from '@/api/schema/gen/pay/v1/pay_pb';
import { purchasesOf } from '@/paid/Purchases';
import { peopleOf } from '@/people/People';
import {
  ann,
  ben,
  eventually,
  PhoneStorage,
  setAppState,
  startWorldForEachTest,
  type TestApp,
  waitForUnwantedEffects,
  world,
} from '@/test/testWorld';
import { follow } from '../../../backend/people/follow';
import { CommandProgress } from './CommandReceiver';

startWorldForEachTest();

/** Sends a command to Ann's phone. */
const command = (cmd: CmdType, param = {}) => world.backend.messenger.command(ann.id, cmd, param);

/** Waits until the app has executed or skipped all commands that the server has stored for Ann. */
const untilCaughtUp = ({ services }: TestApp) =>
  eventually(async () => {
    // Reads the same stored key as the app's receiver. Without the check of `isNewPhone`, an empty
    // command list would look like success before the app has synced at all.
    const { isNewPhone, version } = new CommandProgress(services);
    expect(isNewPhone).toBe(false);
    // Missed commands are executed before their version is saved, so an empty reply means that
    // their effects were attempted. A new phone saves the version first and reloads the profile
    // and purchases afterwards, so those still need `eventually`.
    expect((await world.client(Message, ann).syncCmd({ version })).list).toEqual([]);
  });

describe('when the phone has missed commands from the server, the app', () => {
  it('executes the missed commands even if the first request for them fails', async () => {
    const failingCalls = new Set(['SyncCmd', 'SyncExtra']);
    const failOnce: Interceptor = (next) => async (call) => {
      // `delete` returns true only the first time, so each of the two methods fails once and then
      // works.
      if (!failingCalls.delete(call.method.name)) return next(call);
      throw new ConnectError('no network', Code.Unavailable);
    };
    // The phone syncs Ben's message before he recalls it. The next sync contains only newer messages, so only
    // the missed command tells the phone about the recall.
    const { message } = world.say(ben, ann, 'oops');
    const { im } = await world.startApp(ann, { interceptors: [failOnce] });
    // After this sync the phone has Ben's message and no longer counts as new. Disconnecting
    // before the recall makes the command a missed one.
    await eventually(() => expect(im.syncCount).toBe(1));
    await im.connection.disconnect();
    world.backend.messenger.actions.recall(ben.uid, ann.uid, String(message!.id));
    await im.ensureStarted();
    await eventually(async () =>
      expect((await im.conversations.getAll())[0]!.lastMessage!.extra.revoke).toBe(true),
    );
    // An empty set proves that both requests were made and failed once; otherwise the test could
    // pass without any retry.
    expect(failingCalls).toEqual(new Set());
  });

  it('loads the profiles of all new followers with a single request', async () => {
    // Both launches share this storage, so the second one isn't a new phone and executes the
    // follow commands instead of skipping them.
    const phoneStorage = new PhoneStorage();
    const first = await world.startApp(ann, { phoneStorage });
    await eventually(() => expect(first.im.syncCount).toBe(1));
    await first.im.connection.disconnect();
    const fans = Array.from({ length: 9 }, () => world.person('粉丝'));
    for (const fan of fans) follow(world.backend, fan.id, ann.id);
    const requests: string[] = [];
    const recordRequests: Interceptor = (next) => (call) => {
      requests.push(call.method.name);
      return next(call);
    };
    // Only the second launch records requests, so profile loads of the first one don't count.
    const { services } = await world.startApp(ann, { phoneStorage, interceptors: [recordRequests] });
    const people = peopleOf(services);
    await eventually(() => expect(fans.every(({ uid }) => people.getByImUid(uid).isFollower)).toBe(true));
    expect(requests.filter((name) => name === 'GetMetaByImUids')).toHaveLength(1);
  });

  it('shows no notifications about recalled messages at the first login on a new phone', async () => {
    const { message } = world.say(ben, ann, 'oops');
    world.backend.messenger.actions.recall(ben.uid, ann.uid, String(message!.id));
    const app = await world.openApp(ann);
    const { im, services, notifications } = app;
    setAppState(services, 'hidden');
    await im.ensureStarted();
    await untilCaughtUp(app);
    // Checked only after the commands were dealt with, since an empty list before that would prove
    // nothing.
    expect(notifications).toEqual([]);
    await eventually(async () =>
      expect((await im.conversations.getAll())[0]!.lastMessage!.extra.revoke).toBe(true),
    );
  });

  it('skips the commands on a new phone, and loads the current profile and purchases instead', async () => {
    const app = await world.openApp(ann);
    const { im, services } = app;
    const { store, currentUser } = services;
    command(CmdType.NewVisitor);
    world.backend.memberships.extend(ann.id, { months: 1, level: 1, product: 'gift' });
    // After a logout, the app treats the phone as new, but still knows the orders that weren't paid yet.
    const { orderNum: number } = await world.client(Wechat, ann).appPay({ productIdentity: 'quon_coin_1' });
    const order = { way: 'wechat', product: 'quon_coin_1', number, at: Date.now() };
    // The order is stored before the app starts its sync, so the reload of purchases at the end of
    // the skipping can find it paid.
    await store.setString(currentUser.unsentKey('open_order'), JSON.stringify([order]));
    world.backend.orders.confirmPayment(number);

    await im.ensureStarted();
    await untilCaughtUp(app);
    // The visitor command would have raised this count if it had been executed.
    expect(im.visits.count).toBe(0);
    await eventually(() => expect(currentUser.isVip).toBe(true));
    await eventually(() => expect(purchasesOf(services).lastPaidOrder.get()).toMatchObject(order));
  });

  it('ignores an approval of a profile picture that the user has since replaced', async () => {
    const app = await world.startApp(ann);
    const { im, services } = app;
    await untilCaughtUp(app);
    await im.connection.disconnect();
    world.approveFace(ann);
    // Changed after the approval, so the command is already outdated when the phone fetches it.
    world.backend.users.patchProfile(ann.id, { avatar: 'another' });
    await im.ensureStarted();
    await untilCaughtUp(app);
    // The command has marked the profile as verified. Soon afterwards, the app loads the current profile.
    await eventually(() => expect(services.currentUser.profile.isVerified).toBe(false));
    await waitForUnwantedEffects();
    expect(services.currentUser.profile.isVerified).toBe(false);
  });

  it('executes each command only once, even after a restart', async () => {
    const phoneStorage = new PhoneStorage();
    const first = await world.startApp(ann, { phoneStorage });
    await untilCaughtUp(first);
    command(CmdType.NewVisitor);
    await untilCaughtUp(first);
    expect(first.im.visits.count).toBe(1);
    // Keeps the first app from receiving the next command, which is meant for the second one.
    await first.im.connection.disconnect();

    const second = await world.startApp(ann, { phoneStorage });
    command(CmdType.NewVisitor);
    await untilCaughtUp(second);
    // One visitor from before the restart and one after it make 2; executing the first command
    // again would raise the count further.
    expect(second.im.visits.count).toBe(2);
  });
});

// `Block` is handled by the receiver itself rather than by the table of commands, and its `reason`
// is inserted into the logout message.
it('a banned user is logged out and sees the reason for the ban', async () => {
  const { services } = await world.startApp(ann);
  const logout = vi.spyOn(services.currentUser, 'logout');
  command(CmdType.Block, { reason: '骚扰' });
  await eventually(() => expect(logout).toHaveBeenCalledWith({ message: '由于骚扰，您的账号已被封禁' }));
});
