/*
 * Counts how often the DOM changes while the Messages tab shows a running Sparkle, so that work
 * beyond the ticking countdowns shows up. The account first gets a Sparkle through the gateway,
 * unless it already has one; then a page opens the app, the tab and the dialog. Once the page has
 * settled, an observer inside the browser sorts the changes into two counts, which become the
 * results.
 */
import { createClient } from '@connectrpc/connect';
import { createGrpcTransport } from '@connectrpc/connect-node';
import { Call, CallDuration } from '@/api/schema/gen/sns/v1/sns_pb';
import { testAccounts } from '../backend/seed/demoAccounts';
import { login } from '../journeys/support/signIn';
import type { Measurement } from '../scripts/bench';
import { startTestServers, type TestServers } from '../scripts/testServers';
import { letPageSettle } from './cpu';
import { openApp, openPhone } from './openApp';

const SECONDS = 10;
/**
 * Both startSparkle and openApp get this account, so the page belongs to the user whose Sparkle is
 * running.
 */
const account = testAccounts[1]!;

export const name = `A running Sparkle on the Messages tab with its dialog open, for ${SECONDS} s`;

export async function measure(): Promise<Measurement[]> {
  const servers = await startTestServers();
  await startSparkle(servers);
  const page = await openPhone();
  await openApp(servers, page, account);
  await page.getByTestId('tab_chat').click();
  await page.getByTestId('start_sparkle').click();
  await page.getByTestId('sparkle_status').waitFor();
  // Opening the dialog changes the page too. The observer starts after this wait, because a single
  // late change would already exceed the limit of 0.
  await letPageSettle(page, 3000);
  // This function runs in the browser, where the module's constants don't exist, so SECONDS is
  // passed as an argument.
  const { digits, others } = await page.evaluate(async (seconds) => {
    const changes = { digits: 0, others: 0 };
    const observer = new MutationObserver((records) => {
      for (const { target } of records) {
        // The whole text of the changed node must be a time: "01:59" and "01:59:59" match, "01:59
        // left" counts as another change.
        if (/^\d\d:\d\d(:\d\d)?$/.test(target.textContent ?? '')) changes.digits++;
        else changes.others++;
      }
    });
    observer.observe(document.body, {
      attributes: true,
      subtree: true,
      childList: true,
      characterData: true,
    });
    await new Promise((resolve) => setTimeout(resolve, seconds * 1000));
    return changes;
  }, SECONDS);
  return [
    { what: 'changes to the countdowns per second', value: digits / SECONDS, unit: '' },
    { what: 'changes to anything else', value: others, unit: '', limit: 0 },
  ];
}

async function startSparkle({ gateway, control }: TestServers): Promise<void> {
  const { token, userId } = await login(gateway, account);
  await control('sparks', { userId, amount: 6 });
  const calls = createClient(Call, createGrpcTransport({ baseUrl: gateway }));
  const headers = { Authorization: `Bearer ${token}` };
  // The simulated back end may already have started a Sparkle (a paid promotion) for this account.
  const { hasCalling } = await calls.getCallInfoByUser({}, { headers });
  if (!hasCalling) await calls.startCall({ type: CallDuration.TwoHours, bizId: 'bench' }, { headers });
}
