/*
 * Measures how fast a new theme or language shows, and checks that pages behind the settings page
 * stay untouched meanwhile. `timeChoices` switches back and forth between two options, and wraps
 * each tap in `countCoveredChanges`, which watches the DOM from before the tap until the choice is
 * visible. Times are reduced to medians, whereas the DOM changes of both settings are added up and
 * have a limit of 0.
 */
import type { Page } from 'playwright-core';
import type { Measurement } from '../scripts/bench';
import { startTestServers } from '../scripts/testServers';
import { CPU_SLOWDOWN, letPageSettle, slowDownCpu } from './cpu';
import { median } from './median';
import { openApp, openPhone } from './openApp';
import { timeUntilShown } from './timeUntilShown';

/**
 * With two options per setting, each one is chosen five times.
 */
const ROUNDS = 10;

/** A choice on the settings page: its row, and a selector that matches the root element after the choice. */
interface Choice {
  /**
   * Counts from 0, in the order of the radio buttons on the page.
   */
  row: number;
  root: string;
}

/**
 * Neighboring entries must differ, so that each choice changes what the previous one set.
 * Otherwise the selector would match before the tap.
 */
const themes: Choice[] = [
  { row: 2, root: '[data-theme=dark]' },
  { row: 1, root: '[data-theme=light]' },
];
/**
 * English comes first because the phone starts in Chinese, so the first tap is a real change too.
 */
const languages: Choice[] = [
  { row: 2, root: '[lang=en]' },
  { row: 1, root: '[lang=zh-CN]' },
];

export const name = `Changing theme and language while other pages are open (CPU ${CPU_SLOWDOWN} times slower)`;

export async function measure(): Promise<Measurement[]> {
  const servers = await startTestServers();
  const page = await openPhone();
  await openApp(servers, page);
  // Puts a page full of posts behind the settings page, so that there is something whose changes
  // can be counted.
  await page.getByTestId('tab_post').click();
  await page
    .getByTestId(/^fall_post_/)
    .first()
    .waitFor();
  await slowDownCpu(page);
  const theme = await timeChoices(page, '/me_setting_theme', themes);
  const language = await timeChoices(page, '/me_setting_language', languages);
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
 * Selects one option after the other. Returns how long each change took, and the number of DOM changes in
 * covered pages.
 */
async function timeChoices(page: Page, route: string, choices: Choice[]) {
  await page.evaluate((hash) => {
    location.hash = hash;
  }, route);
  // The rows are found by role and position, because their texts may change with the language.
  const rows = page.getByRole('radio');
  await rows.first().waitFor();
  await letPageSettle(page, 1500);
  const times: number[] = [];
  let coveredChanges = 0;
  for (let round = 0; round < ROUNDS; round++) {
    // Even rounds take the first choice and odd rounds the second, so ten rounds end with the
    // light theme or with Chinese.
    const { row, root } = choices[round % choices.length]!;
    // Requires both the new root attribute and the check mark on the tapped row. CSS counts from
    // 1, so row 2 becomes `[data-theme=dark] [role=radio][aria-checked=true]:nth-child(3)`.
    const chosenRow = `${root} [role=radio][aria-checked=true]:nth-child(${row + 1})`;
    coveredChanges += await countCoveredChanges(page, async () => {
      times.push(await timeUntilShown(page, chosenRow, () => rows.nth(row).click()));
    });
  }
  await page.goBack();
  return { times, coveredChanges };
}

/** Counts the DOM changes that an action causes in the pages behind the settings page. */
async function countCoveredChanges(page: Page, act: () => Promise<void>): Promise<number> {
  // The settings page is recognized by its radio buttons, so it must be open before this runs.
  const topPage = page.locator('[data-route]', { has: page.getByRole('radio') });
  // A handle keeps the counter alive in the page, where the observer goes on updating it during
  // `act`. A plain `evaluate` would return a copy.
  const counter = await topPage.evaluateHandle((top) => {
    const counter = { count: 0, stop: () => observer.disconnect() };
    const isCovered = (node: Node) => {
      // Finds the page that contains the changed node. The root element is in none, so its own
      // theme or language attribute doesn't count.
      const changedPage = (node as Element).closest?.('[data-route]');
      return changedPage && changedPage !== top;
    };
    const observer = new MutationObserver((records) => {
      counter.count += records.filter(({ target }) => isCovered(target)).length;
    });
    observer.observe(document, { attributes: true, subtree: true, childList: true, characterData: true });
    return counter;
  });
  await act();
  // Reads the count and disconnects the observer in one call, so that observers don't pile up over
  // the rounds.
  return counter.evaluate(({ count, stop }) => {
    stop();
    return count;
  });
}
