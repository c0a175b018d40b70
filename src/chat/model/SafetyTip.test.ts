/*
 * Checks when the tip counts as seen, using the flag that `SafetyTip` stores for each partner.
 */
import { describe, expect, it } from 'vitest';
import { eventually, type TestApp } from '@/test/testWorld';
import { ChatModel } from './ChatModel';
import { personChat } from './chatKinds';
import { ann, ben, openChat, startWorldForEachTest, world } from './testChat';

startWorldForEachTest();

describe('the safety tip in a chat', () => {
  const wasTipShown = ({ services }: TestApp) => services.store.getBool(`safety_tip_showed_${ben.uid}`);

  it('appears only the first time that the user opens the chat', async () => {
    const app = await world.startApp(ann);
    world.say(ben, ann, 'hi');
    const chat = openChat(app);
    await eventually(() => expect(wasTipShown(app)).toBe(true));
    expect(chat.safetyTip.isVisible).toBe(true);
    // The flag is read when a chat is created, so the first chat keeps its tip while a second one
    // starts without it.
    expect(openChat(app).safetyTip.isVisible).toBe(false);
  });

  it('doesn’t count as seen if the chat was preloaded, but never opened', async () => {
    const app = await world.startApp(ann);
    world.say(ben, ann, 'hi');
    const prepared = new ChatModel(app.services, personChat, ben.uid);
    prepared.prepare();
    // `markSeen` stores nothing while the tip is invisible, so the tip must be visible for the
    // final check to mean anything.
    await eventually(() => expect(prepared.safetyTip.isVisible).toBe(true));
    await prepared.history.loadMore();
    prepared.close();
    expect(wasTipShown(app)).toBe(false);
  });
});
