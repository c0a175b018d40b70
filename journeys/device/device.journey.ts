/*
 * Tests the parts of `window.device` that depend on browser features: history, notifications, file
 * dialogs, pictures and multiple windows. The test code runs outside the page, so objects and
 * results that are needed again later are stored on the page's `window` or in its title. These are
 * lost when the page loads again, which is why the notification helper creates its object anew
 * after a restart. Where Playwright's own functions aren't enough, the tests talk to the browser
 * through a DevTools session.
 */
import type { Page } from 'playwright-core';
import { describe, expect, it } from 'vitest';
import type { Notifications } from '@/device/notifications';
import { openLink } from '../support/openLink';
import { buildDevicePage, waitForDevice } from './openDevicePage';

const { openDevice } = buildDevicePage();

describe('the back button', () => {
  const PREVIOUS_PAGE = 'data:,before';
  const link = 'quonapp://post?id=12';

  /**
   * Opens the device page from another page. `presses` returns all presses of the back button and all app
   * links that were reported so far.
   */
  async function openBackButton() {
    const { page, restart } = await openDevice();
    // This puts a known page into the history before the app, which is where `leave` has to end
    // up.
    await page.goto(PREVIOUS_PAGE);
    await restart();
    await page.evaluate(() => {
      // Presses and links share one list, so the tests can also check their order.
      const presses: string[] = [];
      const button = new window.device.BackButton(() => presses.push('back'));
      window.device.appLinks.listen((link) => presses.push(link));
      // `evaluate` can't return functions to the test, so `leave` is kept on `window` for a later
      // call.
      Object.assign(window, { presses, leave: () => button.leave() });
    });
    return {
      page,
      pressBack: () => page.evaluate(() => history.back()),
      presses: () => page.evaluate(() => (window as unknown as { presses: string[] }).presses),
    };
  }

  it('notifies the app of each press, even after a link was opened in the app', async () => {
    const { page, pressBack, presses } = await openBackButton();
    await pressBack();
    await expect.poll(presses).toEqual(['back']);
    await pressBack();
    await expect.poll(presses).toEqual(['back', 'back']);
    await openLink(page, link);
    await expect.poll(presses).toEqual(['back', 'back', link]);
    await pressBack();
    await expect.poll(presses).toEqual(['back', 'back', link, 'back']);
  });

  it('can return to the website that was open before the app, even after a link was opened', async () => {
    const { page, pressBack, presses } = await openBackButton();
    await pressBack();
    await expect.poll(presses).toHaveLength(1);
    await openLink(page, link);
    await expect.poll(presses).toHaveLength(2);
    // The timer lets `evaluate` return before the page is left. A navigation during the call could
    // destroy its context and make it fail.
    await page.evaluate(() => void setTimeout((window as unknown as { leave(): void }).leave));
    await expect.poll(() => page.url()).toBe(PREVIOUS_PAGE);
  });

  it('doesn’t leave the app when it is pressed several times in a row', async () => {
    const { page } = await openDevice();
    // Collect the browser's warnings. It sends one if the next press will leave the page.
    const warnings: unknown[] = [];
    const browser = await page.context().newCDPSession(page);
    browser.on('Audits.issueAdded', ({ issue }) =>
      warnings.push(issue.details.genericIssueDetails?.errorType),
    );
    await browser.send('Audits.enable');
    await page.evaluate(() => {
      const counter = { presses: 0 };
      new window.device.BackButton(() => counter.presses++);
      Object.assign(window, { counter });
    });
    const presses = () =>
      page.evaluate(() => (window as unknown as { counter: { presses: number } }).counter.presses);
    // Browsers treat history entries differently if the user has never interacted with the page,
    // so click once before pressing back.
    await page.mouse.click(10, 10);
    // Drop the warnings from before the click. Setting the length keeps the same array, to which
    // the listener goes on adding.
    warnings.length = 0;
    for (const press of [1, 2, 3]) {
      await page.goBack();
      // Wait for each press to be counted, so that this part covers presses that the page has time
      // to handle.
      await expect.poll(presses).toBe(press);
    }
    expect(warnings).toEqual([]);

    // Keep the page busy. The browser navigates even if the page can't handle the presses yet.
    const busy = page.evaluate(() => {
      // The loop blocks the page's only thread for a second. The call isn't awaited yet, because
      // the presses have to arrive during that time.
      for (const end = performance.now() + 1000; performance.now() < end; );
    });
    for (let press = 1; press <= 3; press++) {
      const { currentIndex, entries } = await browser.send('Page.getNavigationHistory');
      // The answer isn't awaited, so the next press doesn't depend on how fast the browser handles
      // this one. The target is the entry before the current one, as with a real back button.
      void browser.send('Page.navigateToHistoryEntry', { entryId: entries[currentIndex - 1]!.id });
    }
    await busy;
    // Three presses were counted before. The three during the busy second add only one more: 3 + 1
    // = 4.
    await expect.poll(presses).toBe(4);
  });
});

describe('notifications', () => {
  interface NotificationWindow {
    notifications: Notifications;
    /** The data of the notification that was tapped last. */
    tapped?: string;
  }

  async function openNotifications() {
    const { page, restart } = await openDevice({}, { permissions: ['notifications'] });
    // Start to wait before anything can register the worker, so that the event isn't missed.
    // `count` and `tap` await this promise, so they need a notification to have been shown first.
    const startingWorker = page.context().waitForEvent('serviceworker');
    const start = () =>
      page.evaluate(() => {
        const notifications = new window.device.Notifications((tapped) => Object.assign(window, { tapped }));
        Object.assign(window, { notifications });
      });
    await start();
    return {
      page,
      async restart() {
        // This calls the `restart` from `openDevice`, not the method itself: a method's name isn't
        // a variable inside its body.
        await restart();
        await start();
      },
      show: (payload: string) =>
        page.evaluate((text) => {
          const { notifications } = window as unknown as NotificationWindow;
          return notifications.show({ id: 7, title: 'Ann', body: 'Hi', payload: text });
        }, payload),
      clear: () => page.evaluate(() => (window as unknown as NotificationWindow).notifications.clear()),
      count: async () =>
        (await startingWorker).evaluate(async () => {
          const { registration } = self as unknown as { registration: ServiceWorkerRegistration };
          return (await registration.getNotifications()).length;
        }),
      /** Taps the only notification. */
      tap: async () =>
        (await startingWorker).evaluate(async () => {
          const { registration } = self as unknown as { registration: ServiceWorkerRegistration };
          const [notification] = await registration.getNotifications();
          const Tap = (self as unknown as { NotificationEvent: new (type: string, init: object) => Event })
            .NotificationEvent;
          // Send the event that a real tap would cause straight to the worker. This works even
          // when no page of the app is open.
          self.dispatchEvent(new Tap('notificationclick', { notification }));
        }),
      tapped: () => page.evaluate(() => (window as unknown as NotificationWindow).tapped),
    };
  }

  it('can be shown after a first attempt has failed because of a lost connection', async () => {
    const { page, show, count } = await openNotifications();
    // The service worker is registered for the first notification.
    await page.evaluate(() => {
      const { serviceWorker } = navigator;
      // `register` needs the service worker container as its `this`, so it is bound before it is
      // stored in a variable.
      const register = serviceWorker.register.bind(serviceWorker);
      serviceWorker.register = async () => {
        // Restore the real function before throwing, so that exactly one attempt fails.
        serviceWorker.register = register;
        throw new TypeError('Failed to fetch');
      };
    });
    await expect(show('{}')).rejects.toThrow('Failed to fetch');
    expect(await show('{}')).toBe(true);
    // A count of 1 also shows that the failed attempt left no notification behind.
    expect(await count()).toBe(1);
  });

  it('pass their data to the running app when they are tapped', async () => {
    const { show, tap, tapped } = await openNotifications();
    await show('{"link":"quonapp://user?id=5"}');
    await tap();
    await expect.poll(tapped).toBe('{"link":"quonapp://user?id=5"}');
  });

  it('pass their data to the app when it starts, if they were tapped while it wasn’t running', async () => {
    const { page, restart, show, tap, tapped } = await openNotifications();
    await show('{"link":"quonapp://user?id=6"}');
    // Leave the app before the tap, so that no running page can receive the data. It has to be
    // kept until the restart.
    await page.goto('about:blank');
    await tap();
    await restart();
    await expect.poll(tapped).toBe('{"link":"quonapp://user?id=6"}');
  });

  it('can still be cleared by the app after a restart', async () => {
    const { restart, show, clear, count } = await openNotifications();
    await show('{}');
    expect(await count()).toBe(1);
    // The restart creates a new `Notifications` object, which has to find a notification that it
    // didn't show itself.
    await restart();
    await clear();
    await expect.poll(count).toBe(0);
  });
});

it('chooseFiles returns the chosen files even if the file dialog was open for a long time', async () => {
  const { page } = await openDevice();
  const browser = await page.context().newCDPSession(page);
  await browser.send('Page.enable');
  // No real dialog opens now. The browser reports the request as an event, and the test answers it
  // with `setFileInputFiles`.
  await browser.send('Page.setInterceptFileChooserDialog', { enabled: true });
  // Listen before `chooseFiles` is called, or the event could come too early. The id in it
  // identifies the file input.
  const dialogOpened = new Promise<number>((resolve) =>
    browser.once('Page.fileChooserOpened', ({ backendNodeId }) => resolve(backendNodeId!)),
  );
  await page.evaluate(() => {
    // The promise isn't returned, because `evaluate` would then wait for a file that is supplied
    // only after this call.
    void window.device.chooseFiles('image/*').then(([file]) => Object.assign(window, { chosen: file!.name }));
  });
  const backendNodeId = await dialogOpened;
  // Force a garbage collection, which must not delete the file input while the dialog is open.
  await browser.send('HeapProfiler.collectGarbage');
  // If the file input had been deleted, its id would no longer lead to an element, and no file
  // could be chosen.
  await browser.send('DOM.setFileInputFiles', { backendNodeId, files: ['backend/seed/photos/brook.jpg'] });
  await expect.poll(() => page.evaluate(() => (window as { chosen?: string }).chosen)).toBe('brook.jpg');
});

it('the preview of a transparent picture has a white background', async () => {
  const { page } = await openDevice();
  const background = await page.evaluate(async () => {
    const { files, gallery } = window.device;
    const drawing = new OffscreenCanvas(9, 9);
    // Only the center pixel is painted. The corner that is checked later stays transparent in the
    // original.
    drawing.getContext('2d')!.fillRect(4, 4, 1, 1);
    // Many apps label every picture as a JPEG file, even a transparent PNG.
    const file = new File([await drawing.convertToBlob()], 'drawing.jpg', { type: 'image/jpeg' });
    const { preview } = await gallery.add(file);
    const canvas = new OffscreenCanvas(1, 1).getContext('2d')!;
    // The canvas has a single pixel, so this draws just the top left corner of the preview.
    canvas.drawImage(await createImageBitmap((await files.find(preview))!), 0, 0);
    return [...canvas.getImageData(0, 0, 1, 1).data];
  });
  // The values are red, green, blue and opacity. Transparent pixels that had simply lost their
  // transparency would give black: 0, 0, 0, 255.
  expect(background).toEqual([255, 255, 255, 255]);
});

it('a second window can’t run the app until it takes over from the first window', async () => {
  const { page } = await openDevice();
  // The new page belongs to the same browser context, so both windows share their storage, like
  // two tabs of one browser.
  const other = await page.context().newPage();
  await other.goto(page.url());
  await waitForDevice(other);
  // The callback runs when a window has to stop. It changes the title, which the test can read
  // from outside.
  const claim = (tab: Page, method: 'claim' | 'takeOver') =>
    tab.evaluate<unknown, typeof method>(
      (name) =>
        window.device.singleInstance[name](() => {
          document.title = 'stopped';
        }),
      method,
    );
  expect(await claim(page, 'claim')).toBe(true);
  expect(await claim(other, 'claim')).toBe(false);
  // The first window still holds the app at this point, so this is a real takeover and has to stop
  // it.
  await claim(other, 'takeOver');
  await expect.poll(() => page.title()).toBe('stopped');
  // The window that took over must not be told to stop as well.
  expect(await other.title()).not.toBe('stopped');
});
