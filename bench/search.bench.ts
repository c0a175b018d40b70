/*
 * Fills the message database of a simulated phone, and then times one search per word in `words`.
 * The browser gets a profile folder on disk, because the app's database would be slower in memory.
 * Messages arrive through the test servers while the list of chats is open, since
 * `receiveMessages` watches that list to see when a batch is stored. The searches share one page
 * and therefore run one by one.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { demoAccounts } from '../backend/seed/demoAccounts';
import type { Measurement } from '../scripts/bench';
import { startTestServers } from '../scripts/testServers';
import { collectGarbage, letPageSettle } from './cpu';
import { framesDuring } from './framesDuring';
import { median } from './median';
import { openApp, openPhone } from './openApp';
import { receiveMessages } from './receiveMessages';
import { timeUntilShown } from './timeUntilShown';

/**
 * Should be a multiple of the batch size in `receiveMessages`, which sends whole batches only:
 * 100,000 makes 20 batches of 5000, and 102,000 would send no more than that.
 */
const MESSAGES = 100_000;
/** A word that occurs in no message, several common words, and the SQL wildcard `%`. */
const words = ['nobody said this', '爬山', '周六', '好', '%', '咖啡', '在', '七点'];

export const name = `Searching ${MESSAGES} stored messages`;

export async function measure(): Promise<Measurement[]> {
  const servers = await startTestServers();
  const profile = mkdtempSync(join(tmpdir(), 'quon-phone-'));
  const page = await openPhone({ profile });
  await openApp(servers, page, demoAccounts[1]);
  await page.getByTestId('tab_chat').click();
  await receiveMessages(servers, page, MESSAGES);
  // Keeps garbage from receiving the messages out of the search times.
  await collectGarbage(page);
  const searches = [];
  for (const word of words) searches.push(await timeSearch(page, word));
  // The browser must be closed before its folder is deleted, as it uses these files while it runs.
  await page.context().close();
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
      value: Math.max(...searches.map(({ longestFrame }) => longestFrame)),
      unit: 'ms',
      limit: 50,
    },
  ];
}

/** Returns the time from the key press to the visible result, and the longest frame until then. */
async function timeSearch(page: Page, word: string): Promise<{ time: number; longestFrame: number }> {
  await page.evaluate(() => {
    location.hash = '/convo_message_search';
  });
  await letPageSettle(page, 1000);
  await page.getByRole('textbox').fill(word);
  // Matches either outcome, so a search without results also ends, instead of waiting for a chat
  // that never appears.
  const result = '[data-testid=found_chat], [data-testid=empty_placeholder]';
  const search = () => page.keyboard.press('Enter');
  // Set inside the callback, because `framesDuring` returns the frames and not the callback's
  // result.
  let time = 0;
  const frames = await framesDuring(page, async () => {
    time = await timeUntilShown(page, result, search, 'keydown');
  });
  await page.goBack();
  // Otherwise the next search could find the old text field and fill in its word there.
  await page.getByRole('textbox').waitFor({ state: 'detached' });
  return { time, longestFrame: Math.max(...frames) };
}
