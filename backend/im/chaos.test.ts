import { afterEach, expect, test } from 'vitest';
import { type MessageRecord, MessageStatus } from '@/im/client/store/records';
import { Random } from '../seed/random';
import { ChaosPhone, gatewayApi } from './chaosPhone';
import { type ConnectionFault, FaultyProxy } from './faultyProxy';
import { TestChats } from './testChats';

const MESSAGES = 10_000;
const PHOTO_EVERY = 20;
/** How often failed messages are resent. A time limit instead would fail on slow machines. */
const ROUNDS = 50;
/** To repeat a failed run, set QUON_CHAOS to its seed. */
const seed = Number(process.env.QUON_CHAOS) || Math.floor(Math.random() * 1e9);

let server: TestChats;
let proxy: FaultyProxy;
const phones: ChaosPhone[] = [];
/** `clientMsgNo` of the messages that a user had to resend manually. */
const resent = new Set<string>();

afterEach(async () => {
  for (const phone of phones) phone.kill();
  await proxy.close();
  await server.end();
});

/** Most connections break after a while, some break during the handshake, and some go silent without closing. */
function randomFault(random: Random): ConnectionFault {
  const isEarly = random.next() < 0.2;
  return { bytesUntilFault: 1 + random.below(isEarly ? 600 : 200_000), isSilent: random.next() < 0.15 };
}

/** Scrolls through the whole chat and resends what failed, as a user would once the connection is good again. */
async function resendFailed(phone: ChaosPhone, partner: string): Promise<MessageRecord[]> {
  const chat = await phone.loadWholeChat(partner);
  const failed = chat.filter((message) => message.status === MessageStatus.failed);
  for (const message of failed) {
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

test(`10,000 messages, with a photo every 20, arrive exactly once and in order over unreliable connections (QUON_CHAOS=${seed})`, {
  timeout: 600_000,
}, async () => {
  const random = new Random(seed);
  server = await TestChats.start();
  let isFaulty = true;
  const noFault: ConnectionFault = { bytesUntilFault: Number.POSITIVE_INFINITY, isSilent: false };
  proxy = new FaultyProxy(server.address, () => (isFaulty ? randomFault(random) : noFault));
  const address = await proxy.listen();
  const [anna, ben] = [server.createUser(), server.createUser()];
  for (const person of [anna, ben]) {
    phones.push(
      new ChaosPhone(
        person,
        address,
        gatewayApi(server, person.session, () => random.next()),
        () => random.next(),
      ),
    );
  }
  await Promise.all(phones.map((phone) => phone.start()));
  const [a, b] = phones as [ChaosPhone, ChaosPhone];

  let restarts = Promise.resolve();
  const write = async (phone: ChaosPhone, partner: string, killedAt: number, restartsAt: number[] = []) => {
    for (let n = 1; n <= MESSAGES / 2; n++) {
      const words = `${phone.login.uid} ${n}`;
      await (n % PHOTO_EVERY === 0 ? phone.sendPhoto(words, partner) : phone.sendText(words, partner));
      if (n === killedAt) {
        phone.kill();
        await phone.start();
      }
      if (restartsAt.includes(n)) restarts = restarts.then(() => server.restart());
      // Give the other phone and the server time to run.
      if (n % 10 === 0) await new Promise((resolve) => setImmediate(resolve));
    }
  };
  const place = () => 500 + random.below(MESSAGES / 2 - 1000);
  await Promise.all([write(a, ben.uid, place(), [place(), place()]), write(b, anna.uid, place())]);
  await restarts;
  isFaulty = false;
  proxy.breakAll();

  const { chats } = server.backend.messenger;
  const room = chats.log.messagesIn(chats.roomOf(anna.uid, ben.uid));
  const progress = () => room.length + a.announced.length + b.announced.length;
  let seen: MessageRecord[][] = [];
  const isComplete = (chat: MessageRecord[]) =>
    chat.length >= MESSAGES && chat.every((message) => message.status === MessageStatus.sent);
  for (let round = 0; round < ROUNDS && !(seen.length > 0 && seen.every(isComplete)); round++) {
    await untilStable(progress);
    seen = await Promise.all([resendFailed(a, ben.uid), resendFailed(b, anna.uid)]);
  }

  const stored = room.map(({ seq, id, clientMsgNo }) => `${seq} ${id} ${clientMsgNo} ${MessageStatus.sent}`);
  expect(stored).toHaveLength(MESSAGES);
  for (const chat of seen) {
    const lines = chat.map(
      ({ messageSeq, messageId, clientMsgNo, status }) =>
        `${messageSeq} ${messageId} ${clientMsgNo} ${status}`,
    );
    expect(lines).toEqual(stored);
  }
  for (const { announced, login } of phones) {
    expect(new Set(announced).size).toBe(announced.length);
    const own = room.filter((message) => message.from === login.uid && !resent.has(message.clientMsgNo));
    const places = own.map((message) => Number(message.content.match(/ (\d+)"/)?.[1]));
    // Texts don't wait for photos, so only messages of the same kind arrive in the order in which they were sent.
    for (const isPhoto of [true, false]) {
      const ofKind = places.filter((place) => (place % PHOTO_EVERY === 0) === isPhoto);
      expect(ofKind).toEqual([...ofKind].sort((one, other) => one - other));
    }
  }
});
