import { mkdirSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { BrowserContextOptions, Page } from 'playwright-core';
import { inject, onTestFinished } from 'vitest';
import { openBrowser, openHeadlessShell } from './browser';
import { keepOnPhone } from './keepOnPhone';

export interface PhoneOptions extends BrowserContextOptions {
  language?: 'zh' | 'en';
  theme?: 'light' | 'dark';
  /** Where the app is opened; the servers of all journeys unless told otherwise. */
  address?: string;
  /** Its preferences from an earlier run of the app; without any it is new. */
  kept?: Record<string, unknown>;
  /** An MJPEG file: what the phone's camera sees. */
  film?: string;
  /** Shows the ad that covers the app's first seconds. Nobody else waits for it. */
  splashAd?: boolean;
}

export interface Phone {
  page: Page;
  /** What went wrong in the page unseen. A test fails with what is left here at its end. */
  errors: string[];
  /** Ends the app and starts it again: what it kept is still there. */
  restart(): Promise<void>;
  /** Puts a picture into the folder quon-screens of the system's temporary folder. */
  screenshot(name: string): Promise<void>;
}

/** A new phone on which the app was just opened for the first time. It is put away when the test ends. */
export async function phone({
  language = 'zh',
  theme = 'light',
  address,
  film,
  kept,
  splashAd = false,
  ...options
}: PhoneOptions = {}): Promise<Phone> {
  const needsAll = options.permissions?.some((name) => /camera|microphone|notifications/.test(name));
  const browser = await (needsAll ? openBrowser(film) : openHeadlessShell());
  const context = await browser.newContext({
    viewport: { width: 375, height: 812 },
    deviceScaleFactor: 2,
    hasTouch: true,
    locale: language === 'zh' ? 'zh-CN' : 'en-US',
    colorScheme: theme,
    ...options,
  });
  const errors: string[] = [];
  context.on('weberror', (error) => errors.push(String(error.error())));
  context.on('console', (message) => {
    if (message.type() === 'error') errors.push(`${message.text()} (${message.location().url})`);
  });
  onTestFinished(async () => {
    // The browser sometimes never finishes closing a page that has just closed itself. It ends with the process.
    await Promise.race([context.close(), wait(10_000)]);
    if (errors.length > 0) throw new Error(`The phone's console says:\n${errors.join('\n')}`);
  });

  if (!splashAd) await context.addInitScript(hideSplashAd);
  const page = await context.newPage();
  const app = address ?? inject('appAddress');
  if (kept) {
    // An empty page of the app's origin reaches what it keeps, and costs no start.
    await page.route(app, (request) => request.fulfill({ contentType: 'text/html', body: '' }));
    await page.goto(app);
    await keepOnPhone(page, kept);
    await page.unroute(app);
  }
  const start = () => page.goto(app);
  await start();
  return {
    page,
    errors,
    async restart() {
      await page.goto('about:blank');
      await start();
    },
    async screenshot(name) {
      const folder = join(tmpdir(), 'quon-screens');
      mkdirSync(folder, { recursive: true });
      await page.screenshot({ path: join(folder, `${name}.png`) });
    },
  };
}

/** Runs in the page. */
function hideSplashAd() {
  const sheet = new CSSStyleSheet();
  sheet.replaceSync('[data-testid="splash_ad"] { display: none }');
  document.adoptedStyleSheets.push(sheet);
}
