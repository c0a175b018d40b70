import { setTimeout as wait } from 'node:timers/promises';
import type {
  BrowserContext,
  BrowserContextOptions,
  ConsoleMessage,
  Page,
  ViewportSize,
  WebError,
} from 'playwright-core';
import { inject, onTestFinished, vi } from 'vitest';
import { openBrowser, openHeadlessShell } from './browser';
import { storePreferences } from './storePreferences';

export interface PhoneOptions extends BrowserContextOptions {
  language?: 'zh' | 'en';
  theme?: 'light' | 'dark';
  /** The app's URL. By default, all browser tests open the app from the same host. */
  address?: string;
  /** Values that the app finds in its storage. By default, it finds none, as after the installation. */
  preferences?: Record<string, unknown>;
  /** Path of an MJPEG file that the simulated camera plays. */
  cameraVideo?: string;
  /** Shows the ad that covers the app in its first seconds. By default, it is hidden to save time. */
  showsSplashAd?: boolean;
}

export interface Phone {
  page: Page;
  /** Uncaught errors and errors in the console. They fail the test unless `allowErrors` matches them. */
  errors: readonly string[];
  /** Call this for errors that the test causes on purpose. */
  allowErrors(pattern: RegExp): void;
  /** Reloads the app and keeps its storage. */
  restart(): Promise<void>;
  /** Saves a screenshot in node_modules/.screens. */
  screenshot(name: string): Promise<void>;
}

const screen = { width: 375, height: 812 };

/**
 * Pages that earlier tests no longer need, by their options. The app starts faster in a reused page than in a
 * new one.
 */
const reusablePages = new Map<string, Page[]>();

/** Opens the app on a new phone, which is removed when the test ends. */
export async function newPhone({ address, preferences, ...options }: PhoneOptions = {}): Promise<Phone> {
  const app = address ?? inject('appAddress');
  // A page that shows this picture has access to the app's storage without running the app.
  const picture = new URL('/app_icon.png', app).href;
  const optionsKey = JSON.stringify({ address, ...options });
  const page = reusablePages.get(optionsKey)?.pop() ?? (await newPage(options));
  const { errors, stopCollecting } = collectErrors(page.context());
  const allowedErrors: RegExp[] = [];
  const hasPermanentChanges = watchPermanentChanges(page);

  onTestFinished(async ({ task }) => {
    const isUnexpected = (error: string) => !allowedErrors.some((pattern) => pattern.test(error));
    const unexpectedErrors = errors.filter(isUnexpected);
    const hasPassed = task.result?.state === 'pass' && unexpectedErrors.length === 0;
    const isReusable = hasPassed && !address && !hasPermanentChanges() && !page.isClosed();
    if (isReusable) stopCollecting();
    if (isReusable && (await clearPhone(page, picture, options.viewport ?? screen))) {
      reusablePages.set(optionsKey, [...(reusablePages.get(optionsKey) ?? []), page]);
    } else {
      // `close` may never resolve if a page has just closed itself. After ten seconds, the page is left open
      // until this process exits.
      await Promise.race([page.context().close(), wait(10_000)]);
    }
    if (unexpectedErrors.length > 0)
      throw new Error(`The app has logged errors:\n${unexpectedErrors.join('\n')}`);
  });

  if (preferences) {
    await page.goto(picture);
    await storePreferences(page, preferences);
  }
  await page.goto(app);
  return {
    page,
    errors,
    allowErrors: (pattern) => void allowedErrors.push(pattern),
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
  cameraVideo,
  showsSplashAd,
  ...options
}: PhoneOptions): Promise<Page> {
  const needsFullBrowser = options.permissions?.some((name) => /camera|microphone|notifications/.test(name));
  const browser = await (needsFullBrowser ? openBrowser(cameraVideo) : openHeadlessShell());
  const context = await browser.newContext({
    viewport: screen,
    deviceScaleFactor: 2,
    hasTouch: true,
    locale: language === 'zh' ? 'zh-CN' : 'en-US',
    colorScheme: theme,
    ...options,
  });
  if (!showsSplashAd) await context.addInitScript(hideSplashAd);
  return context.newPage();
}

function collectErrors(context: BrowserContext) {
  const errors: string[] = [];
  const onError = (error: WebError) => errors.push(String(error.error()));
  const onMessage = (message: ConsoleMessage) => {
    const { url } = message.location();
    // The full browser requests a favicon when it opens a picture, for example.
    const isMissingFavicon = url.endsWith('/favicon.ico');
    // The browser logs each request that fails while a test has turned off the network.
    const isOffline = message.text().includes('ERR_INTERNET_DISCONNECTED');
    if (message.type() === 'error' && !isMissingFavicon && !isOffline)
      errors.push(`${message.text()} (${url})`);
  };
  context.on('weberror', onError).on('console', onMessage);
  const stopCollecting = () => context.off('weberror', onError).off('console', onMessage);
  return { errors, stopCollecting };
}

/** Returns a function that tells whether the test has changed the page in a way that can't be undone. */
function watchPermanentChanges(page: Page): () => boolean {
  const calls = [
    vi.spyOn(page, 'on'),
    vi.spyOn(page, 'addInitScript'),
    vi.spyOn(page, 'exposeFunction'),
    vi.spyOn(page, 'routeWebSocket'),
    vi.spyOn(page.clock, 'install'),
    vi.spyOn(page.clock, 'setFixedTime'),
  ];
  return () => calls.some(({ mock }) => mock.calls.length > 0);
}

/** Resolves to false if resetting the phone fails, which happens if the app navigates at the same time. */
const clearPhone = (page: Page, picture: string, size: ViewportSize): Promise<boolean> =>
  resetPhone(page, picture, size).then(
    () => true,
    () => false,
  );

/**
 * Resets everything that a test may have changed on the phone. Opens the URL `picture` instead of the app, so
 * that the app isn't running while its storage is cleared.
 */
async function resetPhone(page: Page, picture: string, size: ViewportSize): Promise<void> {
  const context = page.context();
  await Promise.all(context.pages().map((other) => other !== page && other.close()));
  await Promise.all([context.unrouteAll(), page.unrouteAll(), context.setOffline(false)]);
  await page.goto(picture);
  const devTools = await context.newCDPSession(page);
  await devTools.send('Storage.clearDataForOrigin', { origin: new URL(picture).origin, storageTypes: 'all' });
  await devTools.detach();
  await page.setViewportSize(size);
}

/** This function runs in the page, so it can't use this file's imports or variables. */
function hideSplashAd() {
  const sheet = new CSSStyleSheet();
  sheet.replaceSync('[data-testid="splash_ad"] { display: none }');
  document.adoptedStyleSheets.push(sheet);
}
