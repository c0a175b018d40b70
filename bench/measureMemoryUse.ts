import { execFileSync } from 'node:child_process';
import type { CDPSession, Page } from 'playwright-core';
import { openBrowser } from '../journeys/support/browser';

/** Measures the page's memory in bytes, after the browser has released its caches. */
export async function measureMemoryUse(page: Page, cdp: CDPSession): Promise<{ heap: number; all: number }> {
  await page.waitForTimeout(1000);
  await cdp.send('Memory.simulatePressureNotification', { level: 'critical' });
  await cdp.send('HeapProfiler.collectGarbage');
  await page.waitForTimeout(1000);
  const { usedSize } = await cdp.send('Runtime.getHeapUsage');
  const system = await (await openBrowser()).newBrowserCDPSession();
  const { processInfo } = await system.send('SystemInfo.getProcessInfo');
  const pages = processInfo.filter(({ type }) => type === 'renderer').map(({ id }) => id);
  const sizes = execFileSync('ps', ['-o', 'rss=', '-p', pages.join()], { encoding: 'utf8' });
  const all = sizes
    .trim()
    .split(/\s+/)
    .reduce((sum, size) => sum + Number(size) * 1024, 0);
  return { heap: usedSize, all };
}
