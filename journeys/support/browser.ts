import { type Browser, chromium } from 'playwright-core';
import { findChromium } from '../../scripts/steps';

export const launchOptions = () => ({
  executablePath: findChromium(),
  args: [
    '--disable-gpu',
    '--disable-quic',
    '--no-first-run',
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-sync',
    '--use-fake-device-for-media-stream',
  ],
});

let browser: Promise<Browser> | undefined;

/** One browser for each file of journeys; it ends with the process. */
export function openBrowser(): Promise<Browser> {
  browser ??= chromium.launch(launchOptions());
  return browser;
}
