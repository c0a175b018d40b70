import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type CDPSession, chromium, type Page } from 'playwright-core';
import { demoAccounts } from '../backend/seed/demoAccounts';
import { launchOptions } from '../journeys/support/browser';
import { signInAt } from '../journeys/support/signIn';
import type { Measurement } from '../scripts/bench';
import { startTestServers, type TestServers } from '../scripts/testServers';
import { median } from './median';

const MESSAGES = 20_000;
/** What a connected phone takes in one go; more would be left to its next sync. */
const BATCH = 5000;
const SLOWER = 4;
const ROUNDS = 9;
/** The demo accounts' user ids. */
const [ANN, BEN] = [1001, 1002];

const seed = 'https://cdn.quon.test/seed';
const photo = (file: string) => ({
  type: 13,
  image: { width: 1600, height: 1200, url: `${seed}/photos/${file}.jpg` },
});
/** With these among what the two have said, a third of their chat is no text. */
const media = [
  photo('mountain-path'),
  { type: 14, voice: { timeTrad: 7, url: `${seed}/sounds/gate-is-open.m4a` } },
  { type: 16, location: { lng: 121.49, lat: 31.24, name: '河岸美术馆', address: '北岸路9号' } },
  photo('estuary-bridge'),
  { type: 20, contact: { name: '微信', icon: 'contact_wechat.png', content: 'summer_noodles' } },
  { type: 24, shareUser: { id: 1044, age: 29, nickname: 'Leo', avatar: `${seed}/faces/leo.jpg` } },
  photo('sunset-hill'),
];

export const name = `A chat of ${MESSAGES} messages, a third of them media and cards, on a phone with a processor ${SLOWER} times slower`;

export async function measure(): Promise<Measurement[]> {
  const servers = await startTestServers();
  const profiles = mkdtempSync(join(tmpdir(), 'quon-phones-'));
  const ann = await openMessages(servers, profiles, demoAccounts[0]!);
  const ben = await openMessages(servers, profiles, demoAccounts[1]!);
  const deliveries = await timeDeliveries(ann, ben);
  await ann.context().close();
  const playings = await timePlayings(servers, ben);

  await fillChat(servers, ben);
  const phone = await ben.context().newCDPSession(ben);
  await phone.send('Emulation.setCPUThrottlingRate', { rate: SLOWER });
  const openings = await timeOpenings(ben);
  await openChat(ben, ANN);
  const redrawn = await listRedrawn(servers, ben);
  const frames = await timeFrames(ben, phone);
  await ben.context().close();
  servers.stop();
  rmSync(profiles, { recursive: true });
  return [
    {
      what: 'Enter to the bubble on the other phone, unslowed',
      value: median(deliveries),
      unit: 'ms',
      limit: 50,
    },
    { what: 'a tap on a voice to its sound, unslowed', value: median(playings), unit: 'ms', limit: 100 },
    { what: 'a tap on the conversation to its messages', value: median(openings), unit: 'ms', limit: 100 },
    { what: 'bubbles and rows that a new message redraws', value: redrawn.length, unit: '', limit: 2 },
    { what: 'a frame while scrolling back, median', value: median(frames), unit: 'ms', limit: 17 },
    { what: 'the longest frame', value: Math.round(Math.max(...frames)), unit: 'ms', limit: 50 },
  ];
}

/** With a profile on the disk: a private one would ask the whole browser for each write to the database. */
async function openMessages(
  { app, gateway }: TestServers,
  profiles: string,
  account: (typeof demoAccounts)[number],
): Promise<Page> {
  const context = await chromium.launchPersistentContext(join(profiles, account.phone), {
    ...launchOptions(),
    viewport: { width: 375, height: 812 },
    deviceScaleFactor: 2,
    hasTouch: true,
    locale: 'zh-CN',
  });
  // The compiler names functions through this, also those that run in the page.
  await context.addInitScript('globalThis.__name = (named) => named');
  const page = await context.newPage();
  await page.goto(app);
  await signInAt(page, gateway, account);
  await page.reload();
  await page.getByTestId('tab_chat').click();
  await page
    .getByTestId(/^convo_item_/)
    .first()
    .waitFor();
  return page;
}

async function openChat(page: Page, userId: number): Promise<void> {
  // A finger rests that long on what it taps.
  await page.getByTestId(`convo_item_quon-${userId}`).click({ delay: 60 });
  await page.getByRole('log').locator('article').first().waitFor();
}

const order = ({ store }: TestServers, lever: string, body: object) =>
  fetch(`${store}/control/${lever}`, { method: 'POST', body: JSON.stringify(body) });

/** Says when, in milliseconds since 1970, a message with this text, or any, could first be seen. */
const watch = (page: Page, text = '') =>
  page.evaluateHandle((text) => {
    const seen = new Promise<number>((resolve) => {
      const changes = new MutationObserver(() => {
        const rows = [...document.querySelectorAll('[role="log"] article')];
        if (!rows.some((row) => row.textContent?.includes(text))) return;
        changes.disconnect();
        // What follows the next frame follows its drawing.
        requestAnimationFrame(() => setTimeout(() => resolve(performance.timeOrigin + performance.now())));
      });
      changes.observe(document, { childList: true, subtree: true });
    });
    return { seen };
  }, text);

/** Says when the next event of this kind began. */
const next = (page: Page, type: 'keydown' | 'click') =>
  page.evaluateHandle((type) => {
    const at = new Promise<number>((resolve) => {
      const note = ({ timeStamp }: Event) => resolve(performance.timeOrigin + timeStamp);
      addEventListener(type, note, { capture: true, once: true });
    });
    return { at };
  }, type);

async function timeDeliveries(from: Page, to: Page): Promise<number[]> {
  await openChat(from, BEN);
  await openChat(to, ANN);
  await from.getByTestId('chat_text').click();
  const times: number[] = [];
  for (let round = 1; round <= ROUNDS; round++) {
    const text = `第${round}句`;
    await from.keyboard.insertText(text);
    const shown = await watch(to, text);
    const pressed = await next(from, 'keydown');
    await from.keyboard.press('Enter');
    times.push((await shown.evaluate(({ seen }) => seen)) - (await pressed.evaluate(({ at }) => at)));
  }
  await to.goBack();
  return times;
}

/** From the tap until the browser plays it. */
async function timePlayings(servers: TestServers, page: Page): Promise<number[]> {
  for (const [index, content] of media.entries()) {
    const [from, to] = index % 2 === 0 ? [ANN, BEN] : [BEN, ANN];
    await order(servers, 'say', { from, to, content });
  }
  await openChat(page, ANN);
  await page.evaluate(() => {
    const { play } = HTMLMediaElement.prototype;
    HTMLMediaElement.prototype.play = async function () {
      await play.call(this);
      dispatchEvent(new Event('playing'));
    };
  });
  const voice = page.getByRole('button', { name: '语音 7' });
  await voice.waitFor();
  await page.waitForTimeout(1000);
  const times: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const heard = await page.evaluateHandle(() => ({
      at: new Promise<number>((resolve) => {
        addEventListener('playing', () => resolve(performance.timeOrigin + performance.now()), {
          once: true,
        });
      }),
    }));
    const tapped = await next(page, 'click');
    await voice.click();
    times.push((await heard.evaluate(({ at }) => at)) - (await tapped.evaluate(({ at }) => at)));
    await voice.click();
  }
  await page.goBack();
  return times;
}

/** Years of messages reach the phone while it is connected, so that it has them all. */
async function fillChat(servers: TestServers, page: Page): Promise<void> {
  for (let count = BATCH; count <= MESSAGES; count += BATCH) {
    await order(servers, 'more-messages', { from: ANN, to: BEN, count: BATCH });
    const text = `${count} messages`;
    await order(servers, 'say', { from: ANN, to: BEN, text });
    await page.getByTestId(`convo_item_quon-${ANN}`).getByText(text).waitFor({ timeout: 300_000 });
  }
}

async function timeOpenings(page: Page): Promise<number[]> {
  const times: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const drawn = await watch(page);
    const tapped = await next(page, 'click');
    await openChat(page, ANN);
    times.push((await drawn.evaluate(({ seen }) => seen)) - (await tapped.evaluate(({ at }) => at)));
    await page.waitForTimeout(1500);
    await page.goBack();
    await page.getByRole('log').waitFor({ state: 'detached' });
  }
  return times;
}

/** What a message that arrives in the open chat changes: names of bubbles and rows, and whatever else there is. */
async function listRedrawn(servers: TestServers, page: Page): Promise<string[]> {
  await page.waitForTimeout(2000);
  const changed = await page.evaluateHandle(() => {
    const names = new Set<string>();
    const note = (element: Element | null) => {
      const wanted = '[data-testid^="message_bubble_"], [data-testid^="convo_item_"]';
      const named = element?.closest(wanted) ?? element?.querySelector(wanted);
      names.add(named?.getAttribute('data-testid') ?? element?.outerHTML ?? '');
    };
    const changes = new MutationObserver((records) => {
      for (const { type, target, addedNodes } of records) {
        if (type === 'childList') for (const node of addedNodes) note(node as Element);
        else note(type === 'attributes' ? (target as Element) : target.parentElement);
      }
    });
    changes.observe(document.body, { subtree: true, childList: true, attributes: true, characterData: true });
    return { names, changes };
  });
  await order(servers, 'say', { from: ANN, to: BEN, text: '新消息' });
  await page.getByRole('log').getByText('新消息').waitFor();
  await page.waitForTimeout(2000);
  return changed.evaluate(({ names, changes }) => {
    changes.disconnect();
    return [...names];
  });
}

/** The time from each frame to the next while the list scrolls back, slowly and fast. */
async function timeFrames(page: Page, phone: CDPSession): Promise<number[]> {
  // Else the browser clears up after the earlier measurements while this one runs.
  await phone.send('HeapProfiler.collectGarbage');
  const frames = await page.evaluateHandle(() => {
    const times: number[] = [];
    const look = (time: number) => {
      times.push(time);
      requestAnimationFrame(look);
    };
    requestAnimationFrame(look);
    return times;
  });
  const speeds = [1000, 2500, 5000];
  for (const speed of speeds) {
    const wheel = { x: 180, y: 300, speed, gestureSourceType: 'mouse' } as const;
    await phone.send('Input.synthesizeScrollGesture', { ...wheel, yDistance: speed * 3 });
  }
  const times = await frames.jsonValue();
  const way = await page.getByRole('log').evaluate((list) => -list.scrollTop);
  if (way < Math.max(...speeds) * 3) throw new Error(`The list scrolled only ${way} pixels`);
  return times.slice(1).map((time, index) => time - times[index]!);
}
