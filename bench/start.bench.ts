/*
 * Measures how long the app takes to render something on a first visit, and how much JavaScript it
 * requests until then. Each round opens the app and then an empty React page, both in new browser
 * contexts, so that the ratio of the medians shows what the app adds. Three more rounds run on a
 * slowed network. The scripts seen in the last normal round are then fetched again and gzipped to
 * get their size.
 */
import { gzipSync } from 'node:zlib';
import { openBrowser } from '../journeys/support/browser';
import type { Measurement } from '../scripts/bench';
import { startTestServers } from '../scripts/testServers';
import { median } from './median';
import { servePage } from './pages/servePage';

const ROUNDS = 15;
const SLOW_NETWORK_BYTES_PER_S = 150_000;

export const name = 'The first screen with empty caches, compared with an empty React page';

export async function measure(): Promise<Measurement[]> {
  const servers = await startTestServers();
  const emptyPage = await servePage('emptyReact.html');
  const app: number[] = [];
  const plain: number[] = [];
  let scripts: string[] = [];
  // The two pages take turns, so a machine that becomes slower during the run affects both medians
  // alike.
  for (let round = 0; round < ROUNDS; round++) {
    const first = await openFirstScreen(servers.app);
    app.push(first.time);
    scripts = first.scripts;
    plain.push((await openFirstScreen(emptyPage)).time);
  }
  const slow: number[] = [];
  for (let round = 0; round < 3; round++)
    slow.push((await openFirstScreen(servers.app, SLOW_NETWORK_BYTES_PER_S)).time);
  const codes = await Promise.all(scripts.map(async (address) => (await fetch(address)).arrayBuffer()));
  // fetch has already undone any compression by the server, so this size depends on gzipSync
  // alone. Each script is compressed separately, as it would be when sent.
  const gzipped = codes.reduce((sum, code) => sum + gzipSync(new Uint8Array(code)).length, 0);
  return [
    { what: 'JavaScript before the first screen, gzipped', value: gzipped / 1000, unit: 'kB', limit: 200 },
    { what: 'time to the first screen, median', value: median(app), unit: 'ms' },
    { what: 'the same on a network with 150 kB/s', value: median(slow), unit: 'ms', limit: 3000 },
    { what: 'empty React page, median', value: median(plain), unit: 'ms' },
    { what: 'the app, relative to the empty page', value: median(app) / median(plain), unit: '', limit: 3 },
  ];
}

/**
 * Opens a page with empty caches. Returns how long it took until React rendered something, and which scripts
 * were requested in this time.
 */
async function openFirstScreen(
  address: string,
  bytesPerSecond = -1,
): Promise<{ time: number; scripts: string[] }> {
  const context = await (await openBrowser()).newContext({ viewport: { width: 375, height: 812 } });
  const page = await context.newPage();
  // A throughput of -1 means no throttling. At 150,000 bytes per second, 200 kB of scripts alone
  // take about 1.3 s.
  const network = { offline: false, latency: 0, downloadThroughput: bytesPerSecond, uploadThroughput: -1 };
  await (await context.newCDPSession(page)).send('Network.emulateNetworkConditions', network);
  // This has to be registered before goto, so that it runs before the page's own scripts. It
  // observes the document, because the body doesn't exist yet.
  await page.addInitScript(() => {
    new MutationObserver((_, observer) => {
      if (!document.querySelector('body > div > *')) return;
      observer.disconnect();
      requestAnimationFrame(() => performance.mark('first screen'));
    }).observe(document, { childList: true, subtree: true });
  });
  await page.goto(address);
  await page.waitForFunction(() => performance.getEntriesByName('first screen').length > 0);
  const seen = await page.evaluate(() => {
    // The start time of a mark counts from the start of the navigation, so it is already the
    // duration.
    const time = performance.getEntriesByName('first screen')[0]!.startTime;
    // Scripts requested later, for example by a lazy import, don't count towards the first screen.
    const loaded = performance.getEntriesByType('resource').filter((entry) => entry.startTime < time);
    return { time, scripts: loaded.map((entry) => entry.name).filter((name) => name.endsWith('.js')) };
  });
  await context.close();
  return seen;
}
