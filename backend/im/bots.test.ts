/*
 * Checks when and how a demo user answers, with a fresh server for each test. Anna is the human
 * sender and Mira the demo user. A test typically sends a message as Anna, lets `waitForAnswer`
 * move the fake clock past the bot's reading and typing, and then looks at the newest message in
 * the chat.
 */
import type { JsonObject } from '@bufbuild/protobuf';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { systemAccounts } from '@/api/client/systemAccounts';
import {
  AlbumApplyContent,
  AlbumUnlockedContent,
  ExchangeContent,
  FlameContent,
  TextContent,
} from '@/im/contents';
import { SECOND } from '../clock';
import { type ChatUser, TestChats } from './testChats';
import { commandsOf, textsOf } from './testClient';
import { textContent } from './textContent';

let server: TestChats;
let anna: ChatUser;

beforeEach(async () => {
  server = await TestChats.start();
  anna = server.createUser();
});
afterEach(async () => {
  // Real timers come back first, as a timer set while the server ends would not fire on the fake
  // clock.
  vi.useRealTimers();
  await server.end();
});

describe('a demo user (a chat bot)', () => {
  let mira: ChatUser;
  beforeEach(() => {
    // Only these two are faked, as the bot waits with them. Dates and intervals stay real.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    mira = server.createUser();
    server.backend.messenger.bots.isOn = true;
    server.backend.messenger.bots.add(mira.uid);
  });

  /** Demo users read a message for 0.6 seconds, and then type their answer for up to 2.4 seconds. */
  async function waitForAnswer(): Promise<void> {
    // The bots are notified of a message only after the method that sends it has returned.
    await Promise.resolve();
    // One step covers both waits: 600 + at most 2400 = 3000 ms. The typing timer is only set when
    // the reading timer fires, but advancing the clock also runs timers created on the way.
    vi.advanceTimersByTime(3 * SECOND);
  }

  /** Sends a message to Mira or her group, and returns the type of her answer, if any. */
  async function answerTypeFor(channelId: string, content: JsonObject): Promise<number | undefined> {
    server.backend.messenger.sendAs(anna.uid, channelId, content);
    await waitForAnswer();
    const latest = server.chatOf(anna.id, channelId).at(-1);
    // Undefined means that the newest message isn't Mira's, so she has not answered.
    return latest?.from === mira.uid ? latest.kind : undefined;
  }

  test('answers several messages with one reply, in the language of the latest message', async () => {
    const phone = await server.join(anna);
    // Both messages go out before the clock moves, so the second one replaces the timer that the
    // first one started for the room. The reply must be Chinese like the second text, not English
    // like the first.
    for (const text of ['hello', '周末有空吗？']) phone.send(mira.uid, textContent(text));
    await phone.ping();
    await waitForAnswer();
    const packets = await phone.settled();
    // This command is Mira's read receipt.
    expect(commandsOf(packets).map(({ cmd }) => cmd)).toEqual(['SyncMessageExtra']);
    expect(textsOf(packets)).toEqual([expect.stringMatching(/\p{Script=Han}/u)]);
  });

  // `String` throws an error for this value.
  const unreadable = { toString: 1, valueOf: 1 };
  test.each<[string, JsonObject]>([
    ['text message', { type: TextContent.type, text: { content: unreadable } }],
    ['offer to swap photos', { type: ExchangeContent.type, exchange: { id: unreadable } }],
  ])('answers a malformed %s without crashing', async (_, content) => {
    // Values that aren't strings are read as an empty text or an empty swap id, so Mira falls back
    // to an ordinary text in both cases.
    expect(await answerTypeFor(mira.uid, content)).toBe(TextContent.type);
  });

  test('answers the next message if an error, such as a full disk, prevented an answer', async () => {
    const logError = vi.spyOn(console, 'error').mockImplementationOnce(() => {});
    // Mira marks the message as read before she starts typing, so an error here leaves no answer
    // scheduled. The mock fails once, and the next message reaches the real method.
    vi.spyOn(server.backend.messenger.actions, 'markRead').mockImplementationOnce(() => {
      throw new Error('no space left on device');
    });
    expect(await answerTypeFor(mira.uid, textContent('hello'))).toBeUndefined();
    expect(logError).toHaveBeenCalledOnce();
    expect(await answerTypeFor(mira.uid, textContent('are you there?'))).toBe(TextContent.type);
  });

  test('unlocks her private album on request', async () => {
    // The album must not be empty, or Mira answers with a text. This is her first answer, turn 0,
    // and she refuses only when the turn modulo 3 is 2.
    server.backend.users.patchProfile(mira.id, { privateAlbum: ['seed/photos/dahlia.jpg'] });
    const request = { type: AlbumApplyContent.type, albumApply: { status: 0 } };
    expect(await answerTypeFor(mira.uid, request)).toBe(AlbumUnlockedContent.type);
    expect(server.backend.relations.albumGrants.has(mira.id, anna.id)).toBe(true);
  });

  test('accepts an offer to swap photos', async () => {
    // The swap has to exist first, because Mira sends a photo only if `canAnswer` accepts the id
    // in the offer.
    const id = server.backend.messenger.swaps.start(anna.uid, mira.uid);
    const offer = { type: ExchangeContent.type, exchange: { id, url: 'seed/photos/dahlia.jpg' } };
    expect(await answerTypeFor(mira.uid, offer)).toBe(ExchangeContent.type);
  });

  test('replies to messages in group chats', async () => {
    // Mira is the only demo user in the group, so taking turns always leads to her.
    server.createGroup('group-1', [anna, mira]);
    expect(await answerTypeFor('group-1', textContent('hello'))).toBe(TextContent.type);
  });

  test('doesn’t answer a snap (a photo that can be viewed once) that was recalled before she saw it', async () => {
    const snap = { type: FlameContent.type, flame: { url: 'https://media/snap.jpg' } };
    const { message } = server.backend.messenger.sendAs(anna.uid, mira.uid, snap);
    // Lets the bot hear of the snap and start its reading timer, so that the recall falls within
    // the reading time.
    await Promise.resolve();
    server.backend.messenger.actions.recall(anna.uid, mira.uid, String(message!.id));
    await waitForAnswer();
    // The recalled snap still counts as a message, so one entry means no answer.
    expect(server.chatOf(anna.id, mira.uid)).toHaveLength(1);
  });

  test('doesn’t answer while a real person is logged in to the account', async () => {
    // Joining connects a device for Mira, and an account with a device isn't idle.
    await server.join(mira);
    expect(await answerTypeFor(mira.uid, textContent('hello'))).toBeUndefined();
  });

  test.each([systemAccounts.support, systemAccounts.admin])(
    'doesn’t reply to automatic notices from the system account %s',
    async (sender) => {
      server.backend.messenger.sendSystemMessage(sender, mira.id, { zh: '欢迎', en: 'Welcome' });
      await waitForAnswer();
      expect(server.chatOf(mira.id, sender).map(({ from }) => from)).toEqual([sender]);
    },
  );
});
