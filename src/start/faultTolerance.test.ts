import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { NetworkFault } from '@/api/client/FaultyNetwork';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { eventually, PhoneStorage, type TestApp } from '@/im/service/testWorld';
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

async function actWithFault(fault: NetworkFault, { act, readState, expected }: Action): Promise<TestApp> {
  const { world, ann } = scene;
  const phoneStorage = new PhoneStorage();
  const app = await world.startApp(ann, { phoneStorage });
  await readState(app, scene);
  app.network.fault = fault;
  if (fault === 'replies delayed') {
    const reading = readState(app, scene);
    await eventually(() => expect(app.network.hasDelayedReplies).toBe(true));
    app.network.fault = undefined;
    void act(app, scene);
    await mutationQueueOf(app.services).flush();
    app.network.repair();
    expect(await reading).toEqual(expected);
    return app;
  }
  if (fault === 'killed') {
    const kill = trackTimers();
    void act(app, scene);
    await new Promise(setImmediate);
    kill();
    await app.im.connection.disconnect(false);
    const next = await world.startApp(ann, { phoneStorage });
    await mutationQueueOf(next.services).flush();
    return next;
  }
  void act(app, scene);
  await mutationQueueOf(app.services).flush();
  app.network.repair();
  await mutationQueueOf(app.services).flush();
  return app;
}

const faults: NetworkFault[] = ['killed', 'offline', 'replies lost', 'replies delayed'];

describe.each(Object.entries<Action>(actions))('%s', (_, action) => {
  it.each(faults)('takes effect on all of the user’s devices despite this fault: %s', async (fault) => {
    const { world, ann, ben } = scene;
    // Another phone of the user, which has cached the state from before the action.
    const phoneStorage = new PhoneStorage();
    const earlier = await world.startApp(ann, { phoneStorage });
    await action.readState(earlier, scene);
    await earlier.im.connection.disconnect(false);
    const app = await actWithFault(fault, action);
    expect(await action.readState(app, scene)).toEqual(action.expected);
    await app.im.connection.disconnect(false);
    const second = await world.startApp(ann, { phoneStorage });
    expect(await action.readState(second, scene)).toEqual(action.expected);
    const { partner } = action;
    if (partner) expect(await partner.readState(await world.startApp(ben), scene)).toEqual(partner.expected);
  });
});
