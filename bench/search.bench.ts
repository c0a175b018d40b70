import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { demoAccounts } from '../backend/seed/demoAccounts';
import type { Measurement } from '../scripts/bench';
import { startTestServers, type TestServers } from '../scripts/testServers';
import { median } from './median';
import { openApp, openPhone } from './openApp';

const MESSAGES = 100_000;
/**
 * The most messages that a connected phone receives at once. Any more would have to wait for its next sync.
 */
const BATCH = 5000;
/** The demo accounts' user ids. */
const [ANN, BEN] = [1001, 1002];
/** One word that appears in no message, several common ones, and a wildcard of the database. */
const words = ['nobody said this', '爬山', '周六', '好', '%', '咖啡', '在', '七点'];

export const name = `Searching ${MESSAGES} stored messages`;

export async function measure(): Promise<Measurement[]> {
  const servers = await startTestServers();
  const profile = mkdtempSync(join(tmpdir(), 'quon-phone-'));
  const page = await openPhone({ profile });
  await openApp(servers, page, demoAccounts[1]);
  await page.getByTestId('tab_chat').click();
  await fillPhone(servers, page);
  // Otherwise the browser would collect the garbage of the received messages during the search.
  const phone = await page.context().newCDPSession(page);
  await phone.send('HeapProfiler.collectGarbage');
  const searches = [];
  for (const word of words) searches.push(await timeSearch(page, word));
  await page.context().close();
  servers.stop();
  rmSync(profile, { recursive: true });
  return [
    {
      what: 'from Enter to the chats with this text, median',
      value: median(searches.map(({ time }) => time)),
      unit: 'ms',
      limit: 150,
    },
    {
      what: 'longest frame during a search',
      value: Math.max(...searches.map(({ frame }) => frame)),
      unit: 'ms',
      limit: 50,
    },
  ];
}

async function fillPhone({ store }: TestServers, page: Page): Promise<void> {
  const callControl = (command: string, body: object) =>
    fetch(`${store}/control/${command}`, { method: 'POST', body: JSON.stringify(body) });
  for (let count = BATCH; count <= MESSAGES; count += BATCH) {
    await callControl('more-messages', { from: ANN, to: BEN, count: BATCH });
    const text = `${count} messages`;
    await callControl('say', { from: ANN, to: BEN, text });
    await page.getByTestId(`convo_item_quon-${ANN}`).getByText(text).waitFor({ timeout: 300_000 });
  }
}

/** Measures the time from the key press to the visible result, in milliseconds. */
async function timeSearch(page: Page, word: string) {
  await page.evaluate(() => {
    location.hash = '/convo_message_search';
  });
  // Users don't type before the page has finished opening.
  await page.waitForTimeout(1000);
  await page.getByRole('textbox').fill(word);
  const search = await page.evaluateHandle(() => {
    const frames: number[] = [];
    const onFrame = (time: number) => {
      frames.push(time);
      requestAnimationFrame(onFrame);
    };
    requestAnimationFrame(onFrame);
    const time = new Promise<number>((resolve) => {
      const onKey = ({ timeStamp }: Event) => {
        const changes = new MutationObserver(() => {
          if (!document.querySelector('[data-testid="found_chat"], [data-testid="empty_placeholder"]'))
            return;
          changes.disconnect();
          requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - timeStamp)));
        });
        changes.observe(document, { childList: true, subtree: true });
      };
      addEventListener('keydown', onKey, { capture: true, once: true });
    });
    return { frames, time };
  });
  await page.keyboard.press('Enter');
  const time = await search.evaluate(({ time }) => time);
  const frame = await search.evaluate(({ frames }) =>
    Math.max(...frames.slice(1).map((at, index) => at - frames[index]!)),
  );
  await page.waitForTimeout(500);
  await page.goBack();
  await page.getByRole('textbox').waitFor({ state: 'detached' });
  return { time, frame };
}
