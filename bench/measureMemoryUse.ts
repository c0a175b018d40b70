/*
 * Uses two DevTools sessions: one on the page, to clean up and read the used JavaScript heap
 * (`heap`), and one on the browser, to find its processes. `all` is the resident memory of all
 * renderer processes of that browser, so other open pages count too.
 */
import { execFileSync } from 'node:child_process';
import type { Page } from 'playwright-core';
import { openBrowser } from '../journeys/support/browser';

/** Measures the page's memory in bytes, after the browser has released its caches. */
export async function measureMemoryUse(page: Page): Promise<{ heap: number; all: number }> {
  const session = await page.context().newCDPSession(page);
  await page.waitForTimeout(1000);
  await session.send('Memory.simulatePressureNotification', { level: 'critical' });
  await session.send('HeapProfiler.collectGarbage');
  await page.waitForTimeout(1000);
  const { usedSize } = await session.send('Runtime.getHeapUsage');
  const system = await (await openBrowser()).newBrowserCDPSession();
  const { processInfo } = await system.send('SystemInfo.getProcessInfo');
  const pages = processInfo.filter(({ type }) => type === 'renderer').map(({ id }) => id);
  const sizes = execFileSync('ps', ['-o', 'rss=', '-p', pages.join()], { encoding: 'utf8' });
  // `ps` prints one size per line in KiB: "2048" and "1024" add up to 3,145,728 bytes.
  const all = sizes
    .trim()
    .split(/\s+/)
    .reduce((sum, size) => sum + Number(size) * 1024, 0);
  return { heap: usedSize, all };
}
