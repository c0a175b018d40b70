import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { NetworkFault } from '@/api/client/FaultyNetwork';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { eventually, PhoneStorage, type TestApp } from '@/test/testWorld';
import { type Action, actions, openScene, type Scene, trackTimers } from './testActions';

vi.setConfig({ testTimeout: 30_000 });

let scene: Scene;
beforeEach(async () => {
  scene = await openScene();
});
afterEach(async () => {
  vi.restoreAllMocks();
  await scene.world.end();
});

const flush = ({ services }: TestApp) => mutationQueueOf(services).flush();

/** Ann acts during the fault. Returns her app after the fault has ended. */
async function actWithFault(fault: NetworkFault, action: Action): Promise<TestApp> {
  const phoneStorage = new PhoneStorage();
  const app = await scene.world.startApp(scene.ann, { phoneStorage });
  await action.readState(app, scene);
  app.network.fault = fault;
  if (fault === 'killed') return actAndRestart(app, action, phoneStorage);
  if (fault === 'replies delayed') return actDuringRequest(app, action);
  void action.act(app, scene);
  await flush(app);
  app.network.repair();
  await flush(app);
  return app;
}

/** The app is killed right after the action, before any request is answered. */
async function actAndRestart(app: TestApp, action: Action, phoneStorage: PhoneStorage): Promise<TestApp> {
  const kill = trackTimers();
  void action.act(app, scene);
  await new Promise(setImmediate);
  kill();
  await app.im.connection.disconnect();
  const restarted = await scene.world.startApp(scene.ann, { phoneStorage });
  await flush(restarted);
  return restarted;
}

/** The action happens while a reply with the old state is on its way to the phone. */
async function actDuringRequest(app: TestApp, action: Action): Promise<TestApp> {
  const reading = action.readState(app, scene);
  await eventually(() => expect(app.network.hasDelayedReplies).toBe(true));
  app.network.fault = undefined;
  void action.act(app, scene);
  await flush(app);
  app.network.repair();
  expect(await reading).toEqual(action.expected);
  return app;
}

const faults: [description: string, NetworkFault][] = [
  ['the app is killed', 'killed'],
  ['the phone is offline', 'offline'],
  ['the server’s replies get lost', 'replies lost'],
  ['the server’s replies are delayed', 'replies delayed'],
];

describe.each(Object.entries<Action>(actions))('a user action (%s)', (_, action) => {
  it.each(faults)('takes effect on all of the user’s devices despite a failure: %s', async (_, fault) => {
    const { world, ann, ben } = scene;
    const { readState, expected, partner } = action;
    // Another phone of the user, which has cached the state from before the action.
    const otherPhoneStorage = new PhoneStorage();
    const otherPhone = await world.startApp(ann, { phoneStorage: otherPhoneStorage });
    await readState(otherPhone, scene);
    await otherPhone.im.connection.disconnect();

    const app = await actWithFault(fault, action);
    expect(await readState(app, scene)).toEqual(expected);
    await app.im.connection.disconnect();

    const reopened = await world.startApp(ann, { phoneStorage: otherPhoneStorage });
    // The phone fetches some changes from other devices, such as deleted messages, only after its first sync.
    await eventually(async () => expect(await readState(reopened, scene)).toEqual(expected));
    if (partner) expect(await partner.readState(await world.startApp(ben), scene)).toEqual(partner.expected);
  });
});
