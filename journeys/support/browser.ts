import { type Browser, chromium, type LaunchOptions } from 'playwright-core';
import { findChromium, findHeadlessShell } from '../../scripts/browsers';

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
    // Code that runs for seconds isn't worth a second, better translation, but for faces that are looked for in a film.
    film ? `--use-file-for-fake-video-capture=${film}` : '--js-flags=--liftoff-only',
  ],
});

const browsers = new Map<string, Promise<Browser>>();

/** One browser for each film that its camera sees; it ends with the process. */
export const openBrowser = (film = ''): Promise<Browser> => launchOnce(film, launchOptions(film));

/** The quicker one, for whoever needs neither camera and microphone nor notifications. */
export const openHeadlessShell = (): Promise<Browser> =>
  launchOnce('headless shell', { ...launchOptions(), executablePath: findHeadlessShell() ?? findChromium() });

function launchOnce(name: string, options: LaunchOptions): Promise<Browser> {
  const browser = browsers.get(name) ?? chromium.launch(options);
  browsers.set(name, browser);
  return browser;
}
