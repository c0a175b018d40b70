import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { chromium } from 'playwright-core';

/** The browser for journeys and measurements: CHROME_PATH, the first Chromium on the PATH, or the one fetched below. */
export const findChromium = (): string | undefined =>
  process.env.CHROME_PATH ||
  findTool('chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable') ||
  [chromium.executablePath()].find(existsSync);

/** Chromium without a window starts and draws with half the work, but has no camera, microphone or notifications. */
export const findHeadlessShell = (): string | undefined =>
  process.env.CHROME_PATH || findTool('chromium-headless-shell');

/** On a Debian machine of its own, as in CI, the project installs its browsers; anybody else reads how to get one. */
export function prepareBrowsers(): void {
  const missing = [!findChromium() && 'chromium', !findHeadlessShell() && 'chromium-headless-shell'];
  const packages = missing.filter((name) => name !== false);
  if (packages.length > 0 && process.getuid?.() === 0) {
    // Phones bring their emoji: without any, each one of the journeys would load the app's own, 6 MB.
    packages.push('fonts-noto-color-emoji');
    console.log(`Installing ${packages.join(', ')} for the journeys`);
    for (const options of [['update'], ['install', '-y', ...packages]])
      spawnSync('apt-get', options, { stdio: 'inherit' });
  }
  if (findChromium()) return;
  throw new Error(`The browser tests need Chromium. Fetch it, or say where yours is:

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
