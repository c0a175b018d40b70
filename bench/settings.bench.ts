import type { Page } from 'playwright-core';
import type { Measurement } from '../scripts/bench';
import { startTestServers } from '../scripts/testServers';
import { median } from './median';
import { openApp, openPhone } from './openApp';

const ROUNDS = 10;
const CPU_SLOWDOWN = 4;

export const name = `Changing theme and language while other pages are open (CPU ${CPU_SLOWDOWN} times slower)`;

export async function measure(): Promise<Measurement[]> {
  const servers = await startTestServers();
  const page = await openPhone();
  await openApp(servers, page);
  await page.getByTestId('tab_post').click();
  await page
    .getByTestId(/^fall_post_/)
    .first()
    .waitFor();
  const phone = await page.context().newCDPSession(page);
  await phone.send('Emulation.setCPUThrottlingRate', { rate: CPU_SLOWDOWN });
  const theme = await timeChoices(page, '/me_setting_theme', [2, 1]);
  const language = await timeChoices(page, '/me_setting_language', [2, 1]);
  await page.context().close();
  servers.stop();
  return [
    {
      what: 'from a tap on a theme to the page in this theme',
      value: median(theme.times),
      unit: 'ms',
      limit: 100,
    },
    {
      what: 'from a tap on a language to the page in this language',
      value: median(language.times),
      unit: 'ms',
      limit: 100,
    },
    {
      what: 'changes to covered pages',
      value: theme.coveredChanges + language.coveredChanges,
      unit: '',
      limit: 0,
    },
  ];
}

/**
 * Selects the given rows in turn. Returns how long it took until each choice
 * was visible, and how many DOM changes it caused in the pages below.
 */
async function timeChoices(page: Page, route: string, rows: number[]) {
  await page.evaluate((hash) => {
    location.hash = hash;
  }, route);
  await page.getByRole('radio').first().waitFor();
  await page.waitForTimeout(1500);
  const times: number[] = [];
  let coveredChanges = 0;
  for (let round = 0; round < ROUNDS; round++) {
    const row = page.getByRole('radio').nth(rows[round % rows.length]!);
    const shown = await row.evaluateHandle((element) => {
      let tapped = 0;
      element.addEventListener('click', ({ timeStamp }) => (tapped = timeStamp), {
        capture: true,
        once: true,
      });
      const top = element.closest('[data-route]')!;
      const { documentElement: root } = document;
      const seenNow = () => `${root.dataset.theme} ${root.lang} ${top.querySelector('h1')?.textContent}`;
      const before = seenNow();
      const isBelow = (target: Node) => {
        const page = (target as Element).closest?.('[data-route]');
        return page && page !== top;
      };
      let others = 0;
      const seen = new Promise<{ time: number; others: number }>((resolve) => {
        const changes = new MutationObserver((records) => {
          others += records.filter(({ target }) => isBelow(target)).length;
          if (seenNow() === before || element.ariaChecked !== 'true') return;
          changes.disconnect();
          requestAnimationFrame(() =>
            setTimeout(() => resolve({ time: performance.now() - tapped, others })),
          );
        });
        changes.observe(root, { attributes: true, subtree: true, childList: true, characterData: true });
      });
      return { seen };
    });
    await row.click();
    const { time, others } = await shown.evaluate(({ seen }) => seen);
    times.push(time);
    coveredChanges += others;
    await page.waitForTimeout(800);
  }
  await page.goBack();
  return { times, coveredChanges };
}
