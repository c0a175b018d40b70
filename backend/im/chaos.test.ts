import { afterEach, beforeEach, expect, test } from 'vitest';
import { type MessageRecord, MessageStatus } from '@/im/client/store/records';
import { Random } from '../seed/random';
import { ChaosPhone } from './chaosPhone';
import { FaultyProxy } from './faultyProxy';
import type { Message } from './messageLog';
import { TestChats } from './testChats';

const MESSAGES_PER_USER = 5000;
const TOTAL_MESSAGES = 2 * MESSAGES_PER_USER;
/** Every 20th message is a photo. */
const PHOTO_INTERVAL = 20;
/**
 * The test fails if messages are still missing after this
 * many rounds. A time limit would fail on slow machines.
 */
const MAX_RESEND_ROUNDS = 50;
/** To repeat a failed run, set QUON_CHAOS to its seed. */
const seed = Number(process.env.QUON_CHAOS) || Math.floor(Math.random() * 1e9);

const isPhoto = (messageNumber: number) => messageNumber % PHOTO_INTERVAL === 0;

let server: TestChats;
let proxy: FaultyProxy;
let random: Random;
let annasPhone: ChaosPhone;
let bensPhone: ChaosPhone;

beforeEach(async () => {
  random = new Random(seed);
  server = await TestChats.start();
  proxy = new FaultyProxy(server.address, random);
  const address = await proxy.listen();
  const anna = server.createUser();
  const ben = server.createUser();
  annasPhone = new ChaosPhone(server, address, anna, ben.uid, random);
  bensPhone = new ChaosPhone(server, address, ben, anna.uid, random);
  await Promise.all([annasPhone.start(), bensPhone.start()]);
});

afterEach(async () => {
  annasPhone.kill();
  bensPhone.kill();
  await proxy.close();
  await server.end();
});

/** The number of a random message, but not of one close to the start or the end. */
const randomMessageNumber = () => 500 + random.below(MESSAGES_PER_USER - 1000);

/** Sends all messages of a user. Meanwhile, the app is killed once. */
async function sendAll(phone: ChaosPhone, afterMessage = (_messageNumber: number) => {}): Promise<void> {
  const killedAt = randomMessageNumber();
  for (let n = 1; n <= MESSAGES_PER_USER; n++) {
    const words = `${phone.user.uid} ${n}`;
    if (isPhoto(n)) await phone.sendPhoto(words);
    else await phone.sendText(words);
    if (n === killedAt) {
      phone.kill();
      await phone.start();
    }
    afterMessage(n);
    // Lets the other phone and the server run.
    if (n % 10 === 0) await new Promise((resolve) => setImmediate(resolve));
  }
}

/** Both users write at the same time. Meanwhile, the server restarts twice. */
async function writeDuringFailures(): Promise<void> {
  let restarts = Promise.resolve();
  const restartsAt = [randomMessageNumber(), randomMessageNumber()];
  const restartServer = (messageNumber: number) => {
    if (restartsAt.includes(messageNumber)) restarts = restarts.then(() => server.restart());
  };
  await Promise.all([sendAll(annasPhone, restartServer), sendAll(bensPhone)]);
  await restarts;
}

/** Waits until a number stops growing. */
async function untilStable(count: () => number): Promise<void> {
  for (let before = -1; before !== count(); ) {
    before = count();
    await new Promise((resolve) => setTimeout(resolve, 400));
  }
}

const isComplete = (chat: MessageRecord[]) =>
  chat.length >= TOTAL_MESSAGES && chat.every(({ status }) => status === MessageStatus.sent);

/**
 * Lets both users resend failed messages until their phones have the whole chat. Returns both copies of it.
 */
async function resendUntilComplete(
  stored: readonly Message[],
): Promise<{ annasChat: MessageRecord[]; bensChat: MessageRecord[] }> {
  const countProgress = () => stored.length + annasPhone.announced.length + bensPhone.announced.length;
  for (let round = 0; round < MAX_RESEND_ROUNDS; round++) {
    await untilStable(countProgress);
    const annasChat = await annasPhone.resendFailed();
    const bensChat = await bensPhone.resendFailed();
    if (isComplete(annasChat) && isComplete(bensChat)) return { annasChat, bensChat };
  }
  throw new Error(`Messages are still missing after ${MAX_RESEND_ROUNDS} rounds of resending`);
}

/**
 * The numbers of the messages that a phone has sent without help from its user, in the order in which they
 * reached the server.
 */
const numbersSentBy = ({ user, resent }: ChaosPhone, stored: readonly Message[]) =>
  stored
    .filter(({ from, clientMsgNo }) => from === user.uid && !resent.has(clientMsgNo))
    .map(({ content }) => Number(content.match(/ (\d+)"/)?.[1]));

const sorted = (numbers: number[]) => [...numbers].sort((one, other) => one - other);

test(`10,000 messages arrive once and in order over unreliable connections (rerun: QUON_CHAOS=${seed})`, {
  timeout: 600_000,
}, async () => {
  await writeDuringFailures();
  proxy.repair();
  const { chats } = server.backend.messenger;
  const stored = chats.log.messagesIn(chats.roomOf(annasPhone.user.uid, bensPhone.user.uid));
  const { annasChat, bensChat } = await resendUntilComplete(stored);

  // Both phones and the server have the same messages in the same order. Short texts make failures readable.
  expect(stored).toHaveLength(TOTAL_MESSAGES);
  const storedOnServer = stored.map(({ seq, id, clientMsgNo }) => `${seq} ${id} ${clientMsgNo}`);
  const storedOnPhone = (chat: MessageRecord[]) =>
    chat.map(({ messageSeq, messageId, clientMsgNo }) => `${messageSeq} ${messageId} ${clientMsgNo}`);
  expect(storedOnPhone(annasChat)).toEqual(storedOnServer);
  expect(storedOnPhone(bensChat)).toEqual(storedOnServer);

  for (const phone of [annasPhone, bensPhone]) {
    expect(new Set(phone.announced).size).toBe(phone.announced.length);
    // Text messages don't wait for photos, so the order is only guaranteed among text messages and among
    // photos.
    const numbers = numbersSentBy(phone, stored);
    expect(numbers).not.toHaveLength(0);
    expect(numbers.every(Number.isInteger)).toBe(true);
    const photos = numbers.filter(isPhoto);
    const texts = numbers.filter((number) => !isPhoto(number));
    expect(photos).toEqual(sorted(photos));
    expect(texts).toEqual(sorted(texts));
  }
});
