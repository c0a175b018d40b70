/*
 * Checks how the partner's data travels from the test backend through `refresh` into the shared
 * person, the title and the stored chat. The tests disturb that path with a stale stored record, a
 * return from the background, a lost network and an account switch. They change the backend or the
 * network first, then trigger a load, and wait with `eventually` because replies arrive
 * asynchronously.
 */
import { describe, expect, it, vi } from 'vitest';
import { ImChannel } from '@/api/client/im';
import { ChannelType } from '@/im/client/store/records';
import { eventually, resetNavigator, waitForUnwantedEffects } from '@/test/testWorld';
import { ann, ben, openChat, startWorldForEachTest, world } from './testChat';

startWorldForEachTest();

describe('the profile of a chat partner', () => {
  it('keeps the alias that the user chose, even if the stored chat has no alias', async () => {
    const app = await world.startApp(ann);
    world.backend.relations.setRemark(ann.id, ben.id, '小本');
    const first = openChat(app);
    // The alias differs from the nickname, so `title` joins them: alias 小本 and nickname 本 give
    // 小本(本).
    await eventually(() => expect(first.title).toBe('小本(本)'));
    first.end();
    await app.im.channels.saveChannel({
      channelId: ben.uid,
      channelType: ChannelType.person,
      channelRemark: '',
    });
    const chat = openChat(app);
    await chat.partner!.refresh();
    expect(chat.title).toBe('小本(本)');
  });

  it('is reloaded when the app returns from the background', async () => {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    await eventually(() => expect(chat.title).toBe('本'));
    app.enterState('hidden');
    const { profile } = world.backend.users.get(ben.id)!;
    world.backend.users.patch(ben.id, { profile: { ...profile, nickname: '小本' } });
    app.enterState('resumed');
    await eventually(() => expect(chat.title).toBe('小本'));
  });

  it('is requested only once if the user returns to the app several times while offline', async () => {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    await eventually(() => expect(chat.title).toBe('本'));
    const getInfo = vi.spyOn(ImChannel, 'getInfo');
    app.network.fault = 'offline';
    for (const state of ['hidden', 'resumed', 'hidden', 'resumed'] as const) app.enterState(state);
    await eventually(() => expect(getInfo).toHaveBeenCalled());
    // The first call alone proves nothing about duplicates. A second request could still follow a
    // moment later, so the test waits before it counts.
    await waitForUnwantedEffects();
    expect(getInfo).toHaveBeenCalledTimes(1);
  });

  it('isn’t stored for the next account if the response arrives after the user has switched accounts', async () => {
    const cat = world.person('猫');
    world.backend.messenger.chats.views.change(ann.uid, cat.uid, { mute: true });
    const app = await world.startApp(ann);
    app.network.fault = 'replies delayed';
    const chat = openChat(app, cat.uid);
    const refreshing = chat.partner!.refresh();
    await eventually(() => expect(app.network.hasDelayedReplies).toBe(true));
    // Lets the requests for logout and login through, while the reply to `refresh` stays held back
    // until `repair`.
    app.network.fault = undefined;
    resetNavigator();
    await app.services.currentUser.logout();
    chat.end();
    await app.logIn(ben);
    await app.im.ensureStarted();
    app.network.repair();
    // `load` checks `signal.aborted` only after its reply has arrived, so the database is
    // inspected after this promise has settled.
    await refreshing;
    await waitForUnwantedEffects();
    const channel = { channelId: cat.uid, channelType: ChannelType.person };
    expect(await app.im.channels.getChannel(channel)).toBeUndefined();
  });
});
