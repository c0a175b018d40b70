/*
 * Measures how soon a new phone is usable when its account already has many chats. The chats are
 * created on the server first, then the login is stored in an empty profile and the app is
 * reloaded on a slowed-down CPU. The same page is then used to open a chat and to send a message
 * in it, so the order of these steps is fixed.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { demoAccounts } from '../backend/seed/demoAccounts';
import { storeLogin } from '../journeys/support/signIn';
import type { Measurement } from '../scripts/bench';
import { startTestServers } from '../scripts/testServers';
import { CPU_SLOWDOWN, slowDownCpu } from './cpu';
import { openPhone, TAP } from './openApp';

/**
 * Together with the next constant, this makes 800 × 40 = 32,000 messages.
 */
const CHATS = 800;
const MESSAGES = 40;
/** The first demo account. */
const USER_ID = 1001;

export const name = `The first login on a new phone with ${CHATS} chats of ${MESSAGES} messages (CPU ${CPU_SLOWDOWN} times slower)`;

export async function measure(): Promise<Measurement[]> {
  const servers = await startTestServers();
  const profile = mkdtempSync(join(tmpdir(), 'quon-phone-'));
  await servers.control('more-chats', { to: USER_ID, count: CHATS, messages: MESSAGES });
  const page = await openPhone({ profile });
  // The app's page has to be open before the login is stored, because browser storage belongs to
  // the address of a page.
  await page.goto(servers.app);
  await storeLogin(page, servers.gateway, demoAccounts[0]!);
  await slowDownCpu(page);

  const start = performance.now();
  // This reload is the start that counts: the app now finds the login. The tap on the tab is part
  // of the measured time.
  await page.reload();
  await page.getByTestId('tab_chat').click();
  const firstRow = page.getByTestId(/^convo_item_/).first();
  // The wait may last two minutes, well beyond Playwright's usual 30 seconds, so that a slow
  // result is still reported as a number.
  await firstRow.waitFor({ timeout: 120_000 });
  const listed = performance.now() - start;
  // The chat is opened soon after the list appears, to show how the app responds at that early
  // moment.
  await page.waitForTimeout(1000);
  const opened = await timeOpening(page);
  const sent = await timeSending(page);
  await page.context().close();
  rmSync(profile, { recursive: true });
  return [
    { what: 'from the start of the app to the list of chats', value: listed, unit: 'ms' },
    {
      what: 'one second later, from a tap on a chat to its messages',
      value: opened,
      unit: 'ms',
      limit: 1000,
    },
    { what: 'from Enter to the sent message', value: sent, unit: 'ms', limit: 1000 },
  ];
}

/**
 * Opens the fourth row, as `nth` counts from 0, and leaves that chat open for `timeSending`.
 */
async function timeOpening(page: Page): Promise<number> {
  const start = performance.now();
  await page
    .getByTestId(/^convo_item_/)
    .nth(3)
    .click(TAP);
  await page.getByRole('log').locator('article').first().waitFor();
  return performance.now() - start;
}

/**
 * Needs an open chat. The text is inserted before the clock starts, so typing isn't measured.
 */
async function timeSending(page: Page): Promise<number> {
  await page.getByTestId('chat_text').click();
  await page.keyboard.insertText('你好');
  const start = performance.now();
  await page.keyboard.press('Enter');
  // Searches within the message list, because the same text was in the input field before.
  await page.getByRole('log').getByText('你好').waitFor();
  return performance.now() - start;
}
