/*
 * Measures a chat between two demo accounts on two simulated phones. The first half runs at normal
 * speed: message delivery from one phone to the other, then the start of voice playback. After
 * that, the chat is filled with many messages and the remaining phone is slowed down for the
 * openings, the re-renders and the scrolling. The steps share Ben's page, so each relies on where
 * the one before it left that page: in the list of conversations or in the open chat.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { CDPSession, Page } from 'playwright-core';
import { ShareUserContent } from '@/im/contents';
import { contact, location, photo, voice } from '../backend/seed/chats/contents';
import { demoAccounts } from '../backend/seed/demoAccounts';
import type { Measurement } from '../scripts/bench';
import { startTestServers, type TestServers } from '../scripts/testServers';
import { CPU_SLOWDOWN, collectGarbage, letPageSettle, slowDownCpu } from './cpu';
import { framesDuring } from './framesDuring';
import { median } from './median';
import { openApp, openPhone, TAP } from './openApp';
import { ANN, BEN, receiveMessages } from './receiveMessages';
import { timeUntilShown } from './timeUntilShown';

const MESSAGES = 20_000;
const ROUNDS = 9;

/**
 * The benchmark adds these messages to a chat, so that a third of the chat consists of media and cards.
 * `receiveMessages` then copies the chat's messages many times.
 */
const mediaAndCards = [
  photo('mountain-path', 1600, 1200),
  voice('gate-is-open', 7),
  location('河岸美术馆', '北岸路9号', 121.49, 31.24),
  photo('estuary-bridge', 1600, 1200),
  contact('wechat', '微信', 'summer_noodles'),
  {
    type: ShareUserContent.type,
    shareUser: { id: 1044, age: 29, nickname: 'Leo', avatar: 'https://cdn.quon.test/seed/faces/leo.jpg' },
  },
  photo('sunset-hill', 1600, 1200),
];

export const name = `A chat with ${MESSAGES} messages, a third of them media and cards (CPU ${CPU_SLOWDOWN} times slower)`;

/**
 * The order of the steps is part of the measurement. The media and cards that the playback step
 * sends must exist before `receiveMessages` copies the chat, and the CPU is slowed down only after
 * the two measurements at normal speed.
 */
export async function measure(): Promise<Measurement[]> {
  const servers = await startTestServers();
  // Both phones keep their profiles in this temporary folder, which is deleted at the end.
  const profiles = mkdtempSync(join(tmpdir(), 'quon-phones-'));
  const ann = await openMessages(servers, profiles, demoAccounts[0]!);
  const ben = await openMessages(servers, profiles, demoAccounts[1]!);
  const deliveries = await timeDeliveries(ann, ben);
  // Ann's phone has done its part. Closing it keeps its work from disturbing the measurements on
  // Ben's.
  await ann.context().close();
  const playings = await timePlaybackStart(servers, ben);

  await receiveMessages(servers, ben, MESSAGES);
  const session = await slowDownCpu(ben);
  const openings = await timeOpenings(ben);
  // `timeOpenings` ends in the list of conversations, but the next two measurements need an open
  // chat.
  await openChat(ben, ANN);
  const rerendered = await listRerendered(servers, ben);
  const frames = await timeFrames(ben, session);
  await ben.context().close();
  // The browser writes to its profile while it runs, so the folder can go only after both contexts
  // are closed.
  rmSync(profiles, { recursive: true });
  return [
    {
      what: 'from Enter to the message on the other phone (normal CPU)',
      value: median(deliveries),
      unit: 'ms',
      limit: 50,
    },
    {
      what: 'from a tap on a voice message to its sound (normal CPU)',
      value: median(playings),
      unit: 'ms',
      limit: 100,
    },
    {
      what: 'from a tap on the conversation to its messages',
      value: median(openings),
      unit: 'ms',
      limit: 100,
    },
    { what: 'elements that re-render for a new message', value: rerendered.length, unit: '', limit: 2 },
    { what: 'median frame while scrolling back', value: median(frames), unit: 'ms', limit: 17 },
    {
      what: 'longest frame while scrolling back',
      value: Math.round(Math.max(...frames)),
      unit: 'ms',
      limit: 50,
    },
  ];
}

/**
 * Opens the app on a phone of its own and returns once the first conversation is listed, so that
 * callers can tap a row at once.
 */
async function openMessages(
  servers: TestServers,
  profiles: string,
  account: (typeof demoAccounts)[number],
): Promise<Page> {
  // The phone number names the folder, so the two accounts don't share any browser storage.
  const page = await openPhone({ profile: join(profiles, account.phone) });
  await openApp(servers, page, account);
  await page.getByTestId('tab_chat').click();
  await page
    .getByTestId(/^convo_item_/)
    .first()
    .waitFor();
  return page;
}

/**
 * Works from the list of conversations. It resolves when a first message is in the page, which is
 * also why `timeOpenings` can use it as the action to measure.
 */
async function openChat(page: Page, userId: number): Promise<void> {
  await page.getByTestId(`convo_item_quon-${userId}`).click(TAP);
  await page.getByRole('log').locator('article').first().waitFor();
}

/** Starts to wait for the next event of this type. The returned function resolves with the event's time. */
async function watchForEvent(
  page: Page,
  type: 'keydown' | 'click' | 'playing',
): Promise<() => Promise<number>> {
  // Playwright waits for a promise that the page function returns. Wrapped in an object, the
  // promise stays pending in the page, and this call returns as soon as the listener is in place.
  const event = await page.evaluateHandle((type) => {
    const time = new Promise<number>((resolve) => {
      // An event's time stamp counts from the start of its own page. Adding the time origin turns
      // it into a time since 1970, so that times from two pages can be subtracted. For example, an
      // origin of 5000 and a stamp of 120 give 5120.
      const onEvent = ({ timeStamp }: Event) => resolve(performance.timeOrigin + timeStamp);
      // Capturing on the window sees the event before handlers further down, which could stop it.
      addEventListener(type, onEvent, { capture: true, once: true });
    });
    return { time };
  }, type);
  return () => event.evaluate(({ time }) => time);
}

/**
 * Starts to wait for a message with this text. The returned function resolves with the time at which the
 * message became visible.
 */
async function watchForMessage(page: Page, text: string): Promise<() => Promise<number>> {
  const message = await page.evaluateHandle((text) => {
    const time = new Promise<number>((resolve) => {
      const changes = new MutationObserver(() => {
        const rows = [...document.querySelectorAll('[role="log"] article')];
        // Most changes to the page have nothing to do with the awaited message, so the observer
        // stays connected until a row contains the text.
        if (!rows.some((row) => row.textContent?.includes(text))) return;
        changes.disconnect();
        // After the next animation frame, the message has been painted.
        requestAnimationFrame(() => setTimeout(() => resolve(performance.timeOrigin + performance.now())));
      });
      // Observes the whole document, so it also notices the message if the chat's list is
      // replaced. It reports changes from now on, so it has to start before the message is sent.
      changes.observe(document, { childList: true, subtree: true });
    });
    return { time };
  }, text);
  return () => message.evaluate(({ time }) => time);
}

/**
 * Sends one message per round from one phone to the other and returns the times between the key
 * press and the visible message. Both pages must show the list of conversations at the start.
 */
async function timeDeliveries(from: Page, to: Page): Promise<number[]> {
  await openChat(from, BEN);
  await openChat(to, ANN);
  await from.getByTestId('chat_text').click();
  const times: number[] = [];
  for (let round = 1; round <= ROUNDS; round++) {
    // The number makes each text unique, so a message of an earlier round can't end the wait.
    const text = `第${round}句`;
    await from.keyboard.insertText(text);
    // Both watchers are set before Enter is pressed, because either event could otherwise pass
    // unseen.
    const shownAt = await watchForMessage(to, text);
    const pressedAt = await watchForEvent(from, 'keydown');
    await from.keyboard.press('Enter');
    // The two times come from different pages. With an appearance at 5180 and a key press at 5150,
    // the round counts 30 ms.
    times.push((await shownAt()) - (await pressedAt()));
  }
  // Brings the receiving phone back to the list of conversations, where the next step opens the
  // chat again.
  await to.goBack();
  return times;
}

/** Measures the time from the tap until the browser plays the voice message. */
async function timePlaybackStart(servers: TestServers, page: Page): Promise<number[]> {
  for (const [index, content] of mediaAndCards.entries()) {
    // The two people take turns, so both sides of the chat contain media: Ann sends the entries
    // with even indexes, Ben those with odd ones.
    const [from, to] = index % 2 === 0 ? [ANN, BEN] : [BEN, ANN];
    await servers.control('say', { from, to, content });
  }
  await openChat(page, ANN);
  await page.evaluate(() => {
    // The replacement calls the browser's own method, so it has to be saved first.
    const { play } = HTMLMediaElement.prototype;
    HTMLMediaElement.prototype.play = async function () {
      // The promise of `play` is fulfilled when playback has begun. The event then goes straight
      // to the window, where `watchForEvent` listens, so this also works for an audio element
      // outside the document.
      await play.call(this);
      dispatchEvent(new Event('playing'));
    };
  });
  const voice = page.getByRole('button', { name: '语音 7' });
  await voice.waitFor();
  await letPageSettle(page, 1000);
  const times: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    // Both watchers must be ready before the tap, as the sound may start very soon after it.
    const playedAt = await watchForEvent(page, 'playing');
    const tappedAt = await watchForEvent(page, 'click');
    await voice.click();
    times.push((await playedAt()) - (await tappedAt()));
    // This second tap follows the measurement, so it doesn't count towards any round.
    await voice.click();
  }
  await page.goBack();
  return times;
}

/**
 * Opens the same chat repeatedly from the list of conversations, and leaves the page in that list.
 */
async function timeOpenings(page: Page): Promise<number[]> {
  const times: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    times.push(await timeUntilShown(page, '[role=log] article', () => openChat(page, ANN)));
    await letPageSettle(page, 1000);
    await page.goBack();
    // The old chat must be gone. Otherwise its messages would match the selector at once, and the
    // next round would seem to take no time.
    await page.getByRole('log').waitFor({ state: 'detached' });
  }
  return times;
}

/**
 * Lists the elements that change when a message arrives in the open chat. Messages and conversation rows are
 * listed by their test ids, other elements by their HTML.
 */
async function listRerendered(servers: TestServers, page: Page): Promise<string[]> {
  await letPageSettle(page, 2000);
  // The handle keeps the set and the observer alive in the page, so that the second evaluation can
  // stop the observer and read the names.
  const changed = await page.evaluateHandle(() => {
    const names = new Set<string>();
    const record = (element: Element | null) => {
      const wanted = '[data-testid^="message_bubble_"], [data-testid^="convo_item_"]';
      // Looks outwards first, for a change inside a bubble or row, and then inwards, for an added
      // wrapper that contains one.
      const named = element?.closest(wanted) ?? element?.querySelector(wanted);
      // A set counts an element once, however often it changes. A new bubble and its updated
      // conversation row therefore make two names, which is just within the limit.
      names.add(named?.getAttribute('data-testid') ?? element?.outerHTML ?? '');
    };
    const changes = new MutationObserver((records) => {
      for (const { type, target, addedNodes } of records) {
        if (type === 'childList') for (const node of addedNodes) record(node as Element);
        else record(type === 'attributes' ? (target as Element) : target.parentElement);
      }
    });
    changes.observe(document.body, { subtree: true, childList: true, attributes: true, characterData: true });
    return { names, changes };
  });
  await servers.control('say', { from: ANN, to: BEN, text: '新消息' });
  await page.getByRole('log').getByText('新消息').waitFor();
  // Gives later updates, which follow the appearance of the message, time to be recorded too.
  await page.waitForTimeout(2000);
  return changed.evaluate(({ names, changes }) => {
    changes.disconnect();
    return [...names];
  });
}

/** Measures the time between frames while the list scrolls back, first slowly and then faster. */
async function timeFrames(page: Page, session: CDPSession): Promise<number[]> {
  await collectGarbage(page);
  const speeds = [1000, 2500, 5000];
  const frames = await framesDuring(page, async () => {
    for (const speed of speeds) {
      const wheel = { x: 180, y: 300, speed, gestureSourceType: 'mouse' } as const;
      // The distance is three times the speed, so each gesture lasts about three seconds: 3000,
      // 7500 and then 15,000 pixels. A positive distance scrolls up, towards older messages.
      await session.send('Input.synthesizeScrollGesture', { ...wheel, yDistance: speed * 3 });
    }
  });
  // The list's scroll position is 0 at the newest message and negative above it, so the sign is
  // reversed to get a distance.
  const distance = await page.getByRole('log').evaluate((list) => -list.scrollTop);
  // A list that barely moves would produce excellent frame times. The scroll must therefore cover
  // at least the longest gesture's 15,000 pixels.
  if (distance < Math.max(...speeds) * 3) throw new Error(`The list scrolled only ${distance} pixels`);
  return frames;
}
