import type { CDPSession, Page } from 'playwright-core';

/** The simulated phone's processor is this many times slower than this machine's. */
export const CPU_SLOWDOWN = 4;

/** Slows the page down to the speed of a phone. To undo this, pass the returned session to `restoreCpu`. */
export async function slowDownCpu(page: Page): Promise<CDPSession> {
  const session = await page.context().newCDPSession(page);
  await session.send('Emulation.setCPUThrottlingRate', { rate: CPU_SLOWDOWN });
  return session;
}

export async function restoreCpu(session: CDPSession): Promise<void> {
  await session.send('Emulation.setCPUThrottlingRate', { rate: 1 });
}

/** Forces a garbage collection, so that none runs during the next measurement. */
export async function collectGarbage(page: Page): Promise<void> {
  const session = await page.context().newCDPSession(page);
  await session.send('HeapProfiler.collectGarbage');
  await session.detach();
}

/** Waits for the page's background work to finish, because it would slow down the next measurement. */
export const letPageSettle = (page: Page, ms: number): Promise<void> => page.waitForTimeout(ms);
