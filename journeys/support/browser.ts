import { type Browser, chromium } from 'playwright-core';
import { findChromium } from '../../scripts/steps';

export const launchOptions = (film?: string) => ({
  executablePath: findChromium(),
  args: [
    '--disable-gpu',
    '--disable-quic',
    '--no-first-run',
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-sync',
    '--use-fake-device-for-media-stream',
    ...(film ? [`--use-file-for-fake-video-capture=${film}`] : []),
  ],
});

const browsers = new Map<string | undefined, Promise<Browser>>();

/** One browser for each file of journeys, and for each film that its camera sees; it ends with the process. */
export function openBrowser(film?: string): Promise<Browser> {
  const browser = browsers.get(film) ?? chromium.launch(launchOptions(film));
  browsers.set(film, browser);
  return browser;
}
