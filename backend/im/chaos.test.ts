import { afterEach, beforeEach, expect, test } from 'vitest';
import { type MessageRecord, MessageStatus } from '@/im/client/store/records';
import { Random } from '../seed/random';
import { ChaosPhone, gatewayApi } from './chaosPhone';
import { type ConnectionFault, FaultyProxy } from './faultyProxy';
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
let areConnectionsFaulty: boolean;
let annasPhone: ChaosPhone;
let bensPhone: ChaosPhone;
/** `clientMsgNo` of the messages that a user had to resend manually. */
let resent: Set<string>;

beforeEach(async () => {
  random = new Random(seed);
  resent = new Set();
  areConnectionsFaulty = true;
  server = await TestChats.start();
  const noFault: ConnectionFault = { bytesUntilFault: Number.POSITIVE_INFINITY, isSilent: false };
  proxy = new FaultyProxy(server.address, () => (areConnectionsFaulty ? randomFault() : noFault));
  const address = await proxy.listen();
  const createPhone = () => {
    const user = server.createUser();
    const nextRandom = () => random.next();
    return new ChaosPhone(user, address, gatewayApi(server, user.session, nextRandom), nextRandom);
  };
  annasPhone = createPhone();
  bensPhone = createPhone();
  await Promise.all([annasPhone.start(), bensPhone.start()]);
});

afterEach(async () => {
  annasPhone.kill();
  bensPhone.kill();
  await proxy.close();
  await server.end();
});

/** Most connections break after a while, some during the handshake. Some go silent without closing. */
function randomFault(): ConnectionFault {
  const isEarly = random.chance(0.2);
  return { bytesUntilFault: 1 + random.below(isEarly ? 600 : 200_000), isSilent: random.chance(0.15) };
}

/** The number of a random message, but not of one close to the start or the end. */
const randomMessageNumber = () => 500 + random.below(MESSAGES_PER_USER - 1000);

const letOthersRun = () => new Promise((resolve) => setImmediate(resolve));

/** Sends all messages of a user. `afterMessage` is called with the number of each one. */
async function sendAll(
  phone: ChaosPhone,
  partner: string,
  afterMessage: (messageNumber: number) => Promise<void> | void,
): Promise<void> {
  for (let n = 1; n <= MESSAGES_PER_USER; n++) {
    const words = `${phone.login.uid} ${n}`;
    if (isPhoto(n)) await phone.sendPhoto(words, partner);
    else await phone.sendText(words, partner);
    await afterMessage(n);
    if (n % 10 === 0) await letOthersRun();
  }
}

/** Scrolls through the whole chat and resends what failed, as a user would with a good connection. */
async function resendFailed(phone: ChaosPhone, partner: string): Promise<MessageRecord[]> {
  const chat = await phone.loadWholeChat(partner);
  for (const message of chat) {
    if (message.status !== MessageStatus.failed) continue;
    resent.add(message.clientMsgNo);
    await phone.im.messages.resend(message).catch(() => {});
  }
  return chat;
}

/** Waits until a number stops growing. */
async function untilStable(count: () => number): Promise<void> {
  for (let before = -1; before !== count(); ) {
    before = count();
    await new Promise((resolve) => setTimeout(resolve, 400));
  }
}

/** Both users write. Meanwhile, the app is killed once on each phone, and the server restarts twice. */
async function writeDuringFailures(): Promise<void> {
  let serverRestarts = Promise.resolve();
  const serverRestartsAt = [randomMessageNumber(), randomMessageNumber()];
  const killAppAt = async (phone: ChaosPhone, killedAt: number, messageNumber: number) => {
    if (messageNumber !== killedAt) return;
    phone.kill();
    await phone.start();
  };
  const annasAppKilledAt = randomMessageNumber();
  const bensAppKilledAt = randomMessageNumber();
  await Promise.all([
    sendAll(annasPhone, bensPhone.login.uid, async (n) => {
      await killAppAt(annasPhone, annasAppKilledAt, n);
      if (serverRestartsAt.includes(n)) serverRestarts = serverRestarts.then(() => server.restart());
    }),
    sendAll(bensPhone, annasPhone.login.uid, (n) => killAppAt(bensPhone, bensAppKilledAt, n)),
  ]);
  await serverRestarts;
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
    const annasChat = await resendFailed(annasPhone, bensPhone.login.uid);
    const bensChat = await resendFailed(bensPhone, annasPhone.login.uid);
    if (isComplete(annasChat) && isComplete(bensChat)) return { annasChat, bensChat };
  }
  throw new Error(`Messages are still missing after ${MAX_RESEND_ROUNDS} rounds of resending`);
}

/** The numbers of the messages that a user has sent, in the order in which they reached the server. */
const numbersSentBy = (uid: string, stored: readonly Message[]) =>
  stored
    .filter(({ from, clientMsgNo }) => from === uid && !resent.has(clientMsgNo))
    .map(({ content }) => Number(content.match(/ (\d+)"/)?.[1]));

const sorted = (numbers: number[]) => [...numbers].sort((one, other) => one - other);

test(`10,000 messages arrive once and in order over unreliable connections (rerun: QUON_CHAOS=${seed})`, {
  timeout: 600_000,
}, async () => {
  await writeDuringFailures();
  areConnectionsFaulty = false;
  proxy.breakAll();
  const { chats } = server.backend.messenger;
  const stored = chats.log.messagesIn(chats.roomOf(annasPhone.login.uid, bensPhone.login.uid));
  const { annasChat, bensChat } = await resendUntilComplete(stored);

  // Both phones and the server have the same messages in the same order. Short texts make failures readable.
  expect(stored).toHaveLength(TOTAL_MESSAGES);
  const storedOnServer = stored.map(({ seq, id, clientMsgNo }) => `${seq} ${id} ${clientMsgNo}`);
  const storedOnPhone = (chat: MessageRecord[]) =>
    chat.map(({ messageSeq, messageId, clientMsgNo }) => `${messageSeq} ${messageId} ${clientMsgNo}`);
  expect(storedOnPhone(annasChat)).toEqual(storedOnServer);
  expect(storedOnPhone(bensChat)).toEqual(storedOnServer);

  for (const { announced, login } of [annasPhone, bensPhone]) {
    expect(new Set(announced).size).toBe(announced.length);
    // Text messages don't wait for photos, so the order is only guaranteed among text messages and among
    // photos.
    const numbers = numbersSentBy(login.uid, stored);
    const photos = numbers.filter(isPhoto);
    const texts = numbers.filter((number) => !isPhoto(number));
    expect(photos).toEqual(sorted(photos));
    expect(texts).toEqual(sorted(texts));
  }
});
