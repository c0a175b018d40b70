import { setTimeout as wait } from 'node:timers/promises';
import type { BrowserContextOptions, ConsoleMessage, Page, WebError } from 'playwright-core';
import { inject, onTestFinished, vi } from 'vitest';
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
  /** Saves a screenshot in node_modules/.screens. */
  screenshot(name: string): Promise<void>;
}

const screen = { width: 375, height: 812 };

/** Emptied phones by their options: the next app in the same page starts with half the work. */
const emptied = new Map<string, Page[]>();

/** A new phone on which the app was just opened for the first time. It is put away when the test ends. */
export async function phone({ address, kept, ...options }: PhoneOptions = {}): Promise<Phone> {
  const app = address ?? inject('appAddress');
  // Reaches what the phone keeps of the app, and costs no start.
  const picture = new URL('/app_icon.png', app).href;
  const kind = JSON.stringify({ address, ...options });
  const page = emptied.get(kind)?.pop() ?? (await newPage(options));
  const context = page.context();
  const errors: string[] = [];
  const noteError = (error: WebError) => errors.push(String(error.error()));
  const noteMessage = (message: ConsoleMessage) => {
    // The full browser also looks for an icon of the empty phone.
    if (message.type() !== 'error' || message.location().url.endsWith('/favicon.ico')) return;
    errors.push(`${message.text()} (${message.location().url})`);
  };
  context.on('weberror', noteError).on('console', noteMessage);
  // What a journey gives its page through these outlasts all documents: nobody else gets that page.
  const lasting = [
    vi.spyOn(page, 'on'),
    vi.spyOn(page, 'addInitScript'),
    vi.spyOn(page, 'exposeFunction'),
    vi.spyOn(page, 'routeWebSocket'),
    vi.spyOn(page.clock, 'install'),
    vi.spyOn(page.clock, 'setFixedTime'),
  ];
  onTestFinished(async ({ task }) => {
    const isAsBefore = lasting.every(({ mock }) => mock.calls.length === 0) && !page.isClosed();
    if (isAsBefore && !address && task.result?.state === 'pass' && errors.length === 0) {
      context.off('weberror', noteError).off('console', noteMessage);
      // After a press of the back button the app goes forward again, which may just end the way out of it.
      const isEmpty = await empty(page, picture).then(
        () => true,
        () => false,
      );
      if (isEmpty) {
        emptied.set(kind, [...(emptied.get(kind) ?? []), page]);
        return;
      }
    }
    // The browser sometimes never finishes closing a page that has just closed itself. It ends with the process.
    await Promise.race([context.close(), wait(10_000)]);
    if (errors.length > 0) throw new Error(`The phone's console says:\n${errors.join('\n')}`);
  });

  if (kept) {
    await page.goto(picture);
    await keepOnPhone(page, kept);
  }
  await page.goto(app);
  return {
    page,
    errors,
    async restart() {
      await page.goto(app);
    },
    async screenshot(name) {
      await page.screenshot({ path: `node_modules/.screens/${name}.png` });
    },
  };
}

async function newPage({
  language = 'zh',
  theme = 'light',
  film,
  splashAd,
  ...options
}: PhoneOptions): Promise<Page> {
  const needsAll = options.permissions?.some((name) => /camera|microphone|notifications/.test(name));
  const browser = await (needsAll ? openBrowser(film) : openHeadlessShell());
  const context = await browser.newContext({
    viewport: screen,
    deviceScaleFactor: 2,
    hasTouch: true,
    locale: language === 'zh' ? 'zh-CN' : 'en-US',
    colorScheme: theme,
    ...options,
  });
  if (!splashAd) await context.addInitScript(hideSplashAd);
  return context.newPage();
}

/** Takes from a phone all that its last journey has left. */
async function empty(page: Page, picture: string): Promise<void> {
  const context = page.context();
  await Promise.all(context.pages().map((other) => other !== page && other.close()));
  await Promise.all([context.unrouteAll(), page.unrouteAll(), context.setOffline(false)]);
  await page.goto(picture);
  const browser = await context.newCDPSession(page);
  await browser.send('Storage.clearDataForOrigin', { origin: new URL(picture).origin, storageTypes: 'all' });
  await browser.detach();
  await page.setViewportSize(screen);
}

/** Runs in the page. */
function hideSplashAd() {
  const sheet = new CSSStyleSheet();
  sheet.replaceSync('[data-testid="splash_ad"] { display: none }');
  document.adoptedStyleSheets.push(sheet);
}
