import { afterEach, expect, test } from 'vitest';
import { type MessageRecord, MessageStatus } from '@/im/client/store/records';
import { Random } from '../seed/random';
import { ChaosPhone, gatewayApi } from './chaosPhone';
import { type Fate, FaultyProxy } from './faultyProxy';
import { TestChats } from './testChats';

const MESSAGES = 10_000;
const PHOTO_EVERY = 20;
/** So often at most, the users tidy up. Counting rounds instead of seconds gives a slow machine its time. */
const ROUNDS = 50;
/** QUON_CHAOS repeats the run that a failed run has named. */
const seed = Number(process.env.QUON_CHAOS) || Math.floor(Math.random() * 1e9);

let world: TestChats;
let proxy: FaultyProxy;
const phones: ChaosPhone[] = [];
/** Client numbers of the messages that a user had to send again by hand. */
const resent = new Set<string>();

afterEach(async () => {
  for (const phone of phones) phone.kill();
  await proxy.close();
  await world.end();
});

/** Most connections break after a while, some during the handshake, and some go silent unnoticed. */
function drawFate(random: Random): Fate {
  const isEarly = random.next() < 0.2;
  return { bytes: 1 + random.below(isEarly ? 600 : 200_000), isSilent: random.next() < 0.15 };
}

/** What the user does when the line is good again: scrolls through the whole chat and sends again what failed. */
async function tidyUp(phone: ChaosPhone, partner: string): Promise<MessageRecord[]> {
  const chat = await phone.scroll(partner);
  const failed = chat.filter((message) => message.status === MessageStatus.failed);
  for (const message of failed) {
    resent.add(message.clientMsgNo);
    await phone.im.messages.resend(message).catch(() => {});
  }
  return chat;
}

/** Waits until a number has stopped growing. */
async function untilStill(count: () => number): Promise<void> {
  for (let before = -1; before !== count(); ) {
    before = count();
    await new Promise((resolve) => setTimeout(resolve, 400));
  }
}

test(`10,000 messages, every 20th a photo, through chaos on the line (QUON_CHAOS=${seed})`, {
  timeout: 600_000,
}, async () => {
  const random = new Random(seed);
  world = await TestChats.start();
  let isFaulty = true;
  const calm: Fate = { bytes: Number.POSITIVE_INFINITY, isSilent: false };
  proxy = new FaultyProxy(world.address, () => (isFaulty ? drawFate(random) : calm));
  const address = await proxy.listen();
  const [anna, ben] = [world.person(), world.person()];
  for (const person of [anna, ben]) {
    phones.push(
      new ChaosPhone(
        person,
        address,
        gatewayApi(world, person.session, () => random.next()),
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
      await (n % PHOTO_EVERY === 0 ? phone.show(words, partner) : phone.say(words, partner));
      if (n === killedAt) {
        phone.kill();
        await phone.start();
      }
      if (restartsAt.includes(n)) restarts = restarts.then(() => world.restart());
      // Nobody types 5,000 messages in one breath: the others get their turn.
      if (n % 10 === 0) await new Promise((resolve) => setImmediate(resolve));
    }
  };
  const place = () => 500 + random.below(MESSAGES / 2 - 1000);
  await Promise.all([write(a, ben.uid, place(), [place(), place()]), write(b, anna.uid, place())]);
  await restarts;
  isFaulty = false;
  proxy.breakAll();

  const { chats } = world.backend.messenger;
  const room = chats.log.in(chats.roomOf(anna.uid, ben.uid));
  const progress = () => room.length + a.announced.length + b.announced.length;
  let seen: MessageRecord[][] = [];
  const isWhole = (chat: MessageRecord[]) =>
    chat.length >= MESSAGES && chat.every((message) => message.status === MessageStatus.sent);
  for (let round = 0; round < ROUNDS && !(seen.length > 0 && seen.every(isWhole)); round++) {
    await untilStill(progress);
    seen = await Promise.all([tidyUp(a, ben.uid), tidyUp(b, anna.uid)]);
  }

  const kept = room.map(({ seq, id, clientMsgNo }) => `${seq} ${id} ${clientMsgNo} ${MessageStatus.sent}`);
  expect(kept).toHaveLength(MESSAGES);
  for (const chat of seen) {
    const lines = chat.map(
      ({ messageSeq, messageId, clientMsgNo, status }) =>
        `${messageSeq} ${messageId} ${clientMsgNo} ${status}`,
    );
    expect(lines).toEqual(kept);
  }
  for (const { announced, login } of phones) {
    expect(new Set(announced).size).toBe(announced.length);
    const own = room.filter((message) => message.from === login.uid && !resent.has(message.clientMsgNo));
    const places = own.map((message) => Number(message.content.match(/ (\d+)"/)?.[1]));
    // Texts don't wait for photos; either kind comes in the order in which it was sent.
    for (const isPhoto of [true, false]) {
      const ofKind = places.filter((place) => (place % PHOTO_EVERY === 0) === isPhoto);
      expect(ofKind).toEqual([...ofKind].sort((one, other) => one - other));
    }
  }
});
