/*
 * Tests the support chat from both sides. The first tests let Ann ask the bot a question while the
 * connection or the API fails in different ways, then restore it and check that the answer
 * arrives, or that the server was asked for it just once. The last one signs in under the support
 * account and takes a chat over from the bot.
 */
import { describe, expect, it, vi } from 'vitest';
import { systemAccounts } from '@/api/client/systemAccounts';
import { navigator } from '@/app/navigation/Navigator';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { MessageStatus } from '@/im/client/store/records';
import { eventually } from '@/test/testWorld';
import { supportChat } from './chatKinds';
import {
  ann,
  ben,
  openChat,
  send,
  startWorldForEachTest,
  textsOf,
  untilNewestHasStatus,
  world,
} from './testChat';

startWorldForEachTest();

describe('the support bot', () => {
  const question = '忘了密码';
  // A matcher, not a string: inside `toEqual` it accepts an answer that contains this phrase, so
  // the rest of the bot's wording may change.
  const answer = expect.stringContaining('短信验证码');

  async function openSupportChat() {
    const app = await world.startApp(ann);
    const chat = openChat(app, systemAccounts.support, supportChat);
    // The spy only counts calls. The real `answer` still runs, so the bot replies as usual.
    const answerOnServer = vi.spyOn(world.backend.support, 'answer');
    return { app, chat, answerOnServer };
  }

  it('answers a question that the user wrote while offline', async () => {
    const { app, chat, answerOnServer } = await openSupportChat();
    app.phone.network = ['none'];
    // Without this wait, the question could be sent before the app has noticed that the network is
    // gone.
    await eventually(() => expect(app.im.networkOffline).toBe(true));
    await send(chat, question);
    app.phone.network = ['wifi'];
    await eventually(() => expect(textsOf(chat)).toEqual([question, answer]));
    expect(answerOnServer).toHaveBeenCalledOnce();
  });

  it('answers a question even if the first request to its API fails', async () => {
    const { app, chat } = await openSupportChat();
    app.network.fault = 'offline';
    await send(chat, question);
    // The message itself gets through despite the fault. What fails is the API request, which the
    // flush repeats after the repair.
    await untilNewestHasStatus(chat, MessageStatus.sent);
    app.network.repair();
    await mutationQueueOf(app.services).flush();
    await eventually(() => expect(textsOf(chat)).toEqual([question, answer]));
  });

  it('answers a question only once, even if the response gets lost and the app asks again', async () => {
    const { app, chat, answerOnServer } = await openSupportChat();
    app.network.fault = 'replies lost';
    await send(chat, question);
    // The answer arrives although the response was lost, so the server has already handled the
    // request. The flush below gives the app a chance to ask again, and the count must still be
    // one.
    await eventually(() => expect(textsOf(chat)).toEqual([question, answer]));
    app.network.repair();
    await mutationQueueOf(app.services).flush();
    expect(answerOnServer).toHaveBeenCalledOnce();
  });

  it('lets a customer service agent take over a chat and return it to the bot', async () => {
    const { users, support } = world.backend;
    const { id } = users.create(Date.now(), { id: 30, profileComplete: true });
    // This session has its own user id but the support account's `uid`. Since `openChat` defaults
    // to Ben's channel, it shows the chat with Ben from the agent's side.
    const { takeOver } = openChat(await world.startApp({ ...ann, id, uid: systemAccounts.support }));
    const toggleAndConfirm = async () => {
      const toggled = takeOver!.toggle();
      // `toggle` waits for a confirmation in the top layer, so its promise is awaited only after
      // that layer is closed with `true`. Awaiting it first would hang.
      navigator.close(navigator.top, true);
      await toggled;
    };
    // `isOn` is undefined until the app knows who is answering, so wait for a definite false.
    await eventually(() => expect(takeOver?.isOn).toBe(false));
    expect(takeOver!.action).toBe('人工接管');
    await toggleAndConfirm();
    expect(support.isTakenOver(ben.id)).toBe(true);
    await toggleAndConfirm();
    expect(support.isTakenOver(ben.id)).toBe(false);
  });
});
