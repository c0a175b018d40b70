import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { chromium } from 'playwright-core';

/**
 * Finds the browser for browser tests and benchmarks: CHROME_PATH, the first Chromium on the PATH, or the one
 * that Playwright has installed.
 */
export const findChromium = (): string | undefined =>
  process.env.CHROME_PATH ||
  findTool('chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable') ||
  [chromium.executablePath()].find(existsSync);

/**
 * Finds the headless version of Chromium. It needs half as much processor time to start and render, but
 * supports no camera, microphone or notifications.
 */
export const findHeadlessShell = (): string | undefined =>
  process.env.CHROME_PATH || findTool('chromium-headless-shell');

/**
 * Installs missing browsers if this process runs as root on Debian, as in CI. Otherwise explains how to
 * install one.
 */
export function prepareBrowsers(): void {
  const missing = [!findChromium() && 'chromium', !findHeadlessShell() && 'chromium-headless-shell'];
  const packages = missing.filter((name) => name !== false);
  if (packages.length > 0 && process.getuid?.() === 0) {
    // Without an emoji font on the system, each browser test would load the app's own emoji font (6 MB).
    packages.push('fonts-noto-color-emoji');
    console.log(`Installing ${packages.join(', ')} for the journeys`);
    for (const options of [['update'], ['install', '-y', ...packages]])
      spawnSync('apt-get', options, { stdio: 'inherit' });
  }
  if (findChromium()) return;
  throw new Error(`The browser tests need Chromium. Install it, or set its path:

  npx playwright-core install chromium
  CHROME_PATH=/path/to/chrome npm test
`);
}

function findTool(...names: string[]): string | undefined {
  const folders = (process.env.PATH ?? '').split(delimiter);
  return names
    .flatMap((name) => folders.map((folder) => join(folder, name)))
    .find((path) => existsSync(path));
}
