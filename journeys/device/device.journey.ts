import { createServer, type ServerResponse } from 'node:http';
import * as net from 'node:net';
import type { Page } from 'playwright-core';
import { describe, expect, it } from 'vitest';
import type { Notifications } from '@/device/notifications';
import { listen, startHost } from '../../host/hostForTests';
import { buildTestPage } from '../support/buildTestPage';
import { fillWithMedia, isCached } from '../support/fillWithMedia';
import { freezePage } from '../support/freezePage';
import { openLink } from '../support/openLink';
import { newPhone, type PhoneOptions } from '../support/phone';

const files = buildTestPage(import.meta.dirname, 'device.html');

async function openDevice(servers: Parameters<typeof startHost>[0] = {}, options: PhoneOptions = {}) {
  const address = `http://${await startHost(servers, files)}/device.html`;
  const opened = await newPhone({ ...options, address });
  await ready(opened.page);
  return opened;
}

const ready = (page: Page) => page.waitForFunction(() => 'device' in window);

describe('storage', () => {
  it('keeps the last written values if the app is closed immediately afterwards', async () => {
    const device = await openDevice();
    await device.page.evaluate(async () => {
      const { preferences, protectedPreferences } = window.device;
      await protectedPreferences.write('token', 'secret');
      preferences.write('theme_code', '"1"');
      preferences.write('theme_code', '"2"');
    });
    await device.restart();
    await ready(device.page);
    const stored = await device.page.evaluate(async () => {
      const { preferences, protectedPreferences } = window.device;
      return [...(await preferences.readAll()), ...(await protectedPreferences.readAll())];
    });
    expect(stored).toEqual([
      ['theme_code', '"2"'],
      ['token', 'secret'],
    ]);
  });

  it('deletes the oldest cached media when a draft or its photos find no space', async () => {
    const { page, restart } = await openDevice();
    await fillWithMedia(page);
    const photo = await page.evaluate(async () => {
      const { preferences, files } = window.device;
      await preferences.write('draft', 'x'.repeat(2_000_000));
      return (await files.add(new Blob([new Uint8Array(3_000_000)]))).path;
    });
    await restart();
    await ready(page);
    const stored = await page.evaluate(async (path) => {
      const { preferences, files } = window.device;
      return [(await preferences.readAll()).get('draft')?.length, (await files.find(path))?.size];
    }, photo);
    expect(stored).toEqual([2_000_000, 3_000_000]);
    expect([await isCached(page, 1), await isCached(page, 20)]).toEqual([false, true]);
  });

  it('keeps the newest value when an older write has to wait for space', async () => {
    const { page } = await openDevice();
    await fillWithMedia(page);
    const draft = await page.evaluate(async () => {
      const { preferences } = window.device;
      const { keys } = caches;
      const newest = new Promise((resolve) => {
        // Called when the phone starts to make space.
        caches.keys = () => {
          resolve(preferences.write('draft', 'newest'));
          return keys.call(caches);
        };
      });
      await Promise.all([preferences.write('draft', 'x'.repeat(2_000_000)), newest]);
      return (await preferences.readAll()).get('draft');
    });
    expect(draft).toBe('newest');
  });

  it('writes either all entries of a table or none', async () => {
    const { page } = await openDevice();
    const result = await page.evaluate(async () => {
      const table = await window.device.openTable<unknown>('api_cache');
      await table.write(new Map([['a', '1']]));
      const failure = await table
        .write(
          new Map<string, unknown>([
            ['b', '2'],
            ['c', () => {}],
          ]),
        )
        .catch((error) => error.name);
      await table.remove(['unknown']);
      return { failure, keys: await table.keys(), missing: await table.read('b') };
    });
    expect(result).toEqual({ failure: 'DataCloneError', keys: ['a'], missing: undefined });
  });

  it('still works after the browser has deleted the database, or a newer app in another window has upgraded it', async () => {
    const { page } = await openDevice();
    const browser = await page.context().newCDPSession(page);
    const { origin } = new URL(page.url());
    await browser.send('Storage.clearDataForOrigin', { origin, storageTypes: 'indexeddb' });
    const write = (text: string) =>
      page.evaluate(async (text) => {
        await window.device.preferences.write('a', text);
        return [...(await window.device.preferences.readAll())];
      }, text);
    await expect.poll(() => write('1')).toEqual([['a', '1']]);
    await page.evaluate(
      () =>
        new Promise((resolve) => {
          indexedDB.open('quon', 1000).onsuccess = resolve;
        }),
    );
    expect(await write('2')).toEqual([['a', '2']]);
  });

  it("doesn't block a newer app in another window while the browser has frozen this one", async () => {
    const { page } = await openDevice();
    const other = await page.context().newPage();
    await other.route('**/newer', (route) => route.fulfill({ contentType: 'text/html', body: '' }));
    await other.goto(new URL('/newer', page.url()).href);
    const thawing = freezePage(page);
    const opening = other.evaluate(
      () =>
        new Promise((resolve) => {
          indexedDB.open('quon', 1000).onsuccess = () => resolve('opened');
        }),
    );
    expect(await Promise.race([opening, thawing])).toBe('opened');
    await thawing;
    expect(await page.evaluate(async () => (await window.device.preferences.readAll()).size)).toBe(0);
  });
});

describe('a socket', () => {
  it('transfers bytes, and reports whether the server has closed or reset the connection', async () => {
    const im = await listen(
      net.createServer((socket) =>
        socket.on('data', (bytes) => {
          if (String(bytes) === 'end') socket.end();
          else if (String(bytes) === 'break') socket.resetAndDestroy();
          else socket.write(bytes);
        }),
      ),
    );
    const { page } = await openDevice({ im });
    const sendText = (port: number, text: string) =>
      page.evaluate(
        async ({ port, text }) => {
          const events: string[] = [];
          const socket = await window.device.openSocket('127.0.0.1', port);
          const firstEvent = new Promise<void>((resolve) => {
            socket.listen({
              data: (chunk) => {
                events.push(new TextDecoder().decode(chunk));
                resolve();
              },
              end: () => resolve(void events.push('ended')),
              error: (error) => resolve(void events.push(String(error))),
            });
          });
          await socket.write(new TextEncoder().encode(text));
          await firstEvent;
          return events;
        },
        { port, text },
      );
    expect(await sendText(im.port, 'hello')).toEqual(['hello']);
    expect(await sendText(im.port, 'end')).toEqual(['ended']);
    expect(await sendText(im.port, 'break')).toEqual(['Error: Connection reset']);
  });

  it('fails to open if the server refuses the connection', async () => {
    const im = { host: '127.0.0.1', port: 1, tls: false };
    const { page } = await openDevice({ im });
    const opening = page.evaluate(() => window.device.openSocket('127.0.0.1', 1));
    await expect(opening).rejects.toThrow('Connection refused');
  });
});

describe('a media file', () => {
  it('is downloaded once, with a retry after an error, and all elements show it under the same object URL', async () => {
    const requests: unknown[] = [];
    const store = await listen(
      createServer((request, response) => {
        requests.push([request.url, request.headers.referer]);
        response.writeHead(requests.length === 1 ? 500 : 200, { 'content-type': 'image/png' }).end('GIF89a…');
      }),
    );
    const device = await openDevice({ store });
    const load = () =>
      device.page.evaluate(async () => {
        const { mediaCache, objectUrls } = window.device;
        const show = (signature: string) =>
          objectUrls.show('/a.png', () =>
            mediaCache.load(`https://cdn.quon.test/a.png?s=${signature}`, '/a.png', {
              referer: 'https://r.quon.test',
            }),
          );
        const [first, second] = [show('1'), show('2')];
        const url = await first.loaded;
        return {
          isShared: url === (await second.loaded) && url === show('3').url,
          text: await (await fetch(url)).text(),
          size: await mediaCache.size(),
        };
      });
    expect(await load()).toEqual({ isShared: true, text: 'GIF89a…', size: 9 });
    await device.restart();
    await ready(device.page);
    expect(await load()).toEqual({ isShared: true, text: 'GIF89a…', size: 9 });
    expect(requests).toEqual(Array(2).fill(['/cdn/a.png?s=1', 'https://r.quon.test']));
    // The simulated error appears in the console.
    expect(device.errors.splice(0)).toHaveLength(1);
  });

  it("counts as temporarily unavailable if a Wi-Fi network's login page or a server error replaces it", async () => {
    const loginPage = { status: 200, type: 'text/html', body: '<h1>Welcome</h1>' };
    const picture = { status: 200, type: 'image/gif', body: 'GIF89a' };
    let storeResponse = loginPage;
    const store = await listen(
      createServer((request, response) => {
        request.resume();
        const { status, type, body } = storeResponse;
        response.writeHead(status, { 'content-type': type }).end(body);
      }),
    );
    const { page, errors } = await openDevice({ store });
    const tryAll = () =>
      page.evaluate(async () => {
        const { http, mapTiles, mediaCache } = window.device;
        const address = 'https://cdn.quon.test/a';
        const outcome = (work: Promise<unknown>) =>
          work.then(
            () => 'loaded',
            (error) => (http.isTemporaryFailure(error) ? 'unavailable' : 'failed'),
          );
        return {
          picture: await outcome(mediaCache.load(address, 'a')),
          upload: await outcome(http.upload(address, new Blob(['a']))),
          video: await http.isMediaServerReachable(http.proxyUrl(address)),
          map: await outcome(mapTiles(false, 'zh')(1, 0, 0)),
        };
      });
    const unavailable = { picture: 'unavailable', upload: 'failed', video: false, map: 'failed' };
    expect(await tryAll()).toEqual(unavailable);
    for (const status of [429, 500]) {
      storeResponse = { ...picture, status };
      expect(await tryAll()).toEqual(unavailable);
    }
    storeResponse = { ...picture, body: '' };
    expect(await tryAll()).toMatchObject({ picture: 'unavailable', map: 'failed' });
    storeResponse = picture;
    expect(await tryAll()).toEqual({ picture: 'loaded', upload: 'loaded', video: true, map: 'loaded' });
    // The simulated errors appear in the console.
    errors.length = 0;
  });

  it('with an invalid address, which another client may have sent, fails without blocking other downloads', async () => {
    const store = await listen(createServer((_, response) => response.end('GIF89a')));
    const { page, errors } = await openDevice({ store });
    const outcomes = await page.evaluate(async () => {
      const { http, mediaCache } = window.device;
      const load = (address: string) => mediaCache.load(address, address).then(({ size }) => size);
      const invalid = [...'abcd'].map((address) => load(address).catch(http.isTemporaryFailure));
      return Promise.all([...invalid, load('https://cdn.quon.test/a')]);
    });
    expect(outcomes).toEqual([false, false, false, false, 6]);
    errors.length = 0;
  });

  it('is downloaded before the files of a page that the user has left', async () => {
    const requests: [path: string | undefined, response: ServerResponse][] = [];
    const store = await listen(createServer(({ url }, response) => void requests.push([url, response])));
    const { page } = await openDevice({ store });
    await page.evaluate(() => {
      const { mediaCache, objectUrls } = window.device;
      const show = (key: string) =>
        objectUrls.show(key, () => mediaCache.load(`https://cdn.quon.test/${key}`, key));
      for (const key of 'abcdef') show(key).release();
      show('now');
    });
    await expect.poll(() => requests.length).toBe(4);
    // Once this has returned, the cache was also searched for all other files, so their downloads are queued.
    await page.evaluate(() => window.device.mediaCache.find('now'));
    requests[0]![1].end('GIF89a');
    await expect.poll(() => requests.length).toBe(5);
    expect(requests[4]![0]).toBe('/cdn/now');
    for (const [, response] of requests) response.end('GIF89a');
    await expect.poll(() => requests.slice(5).map(([path]) => path)).toEqual(['/cdn/e', '/cdn/f']);
  });

  it("is downloaded again after the cache was cleared, because the browser's HTTP cache keeps no copy", async () => {
    let requests = 0;
    const headers = { 'content-type': 'image/gif', 'cache-control': 'public, max-age=86400' };
    const store = await listen(
      createServer((_, response) => void response.writeHead(200, headers).end(`GIF89a${++requests}`)),
    );
    const { page } = await openDevice({ store });
    const load = () =>
      page.evaluate(async () => {
        const file = await window.device.mediaCache.load('https://cdn.quon.test/a', 'a');
        await window.device.mediaCache.clear();
        return file.text();
      });
    expect([await load(), await load()]).toEqual(['GIF89a1', 'GIF89a2']);
  });

  it('is requested again if its download stalls, but not if it is slow', async () => {
    const responses: ServerResponse[] = [];
    const store = await listen(createServer((_, response) => void responses.push(response)));
    const { page } = await openDevice({ store });
    await page.clock.install();
    const size = page.evaluate(
      async () => (await window.device.mediaCache.load('https://cdn.quon.test/a', 'a')).size,
    );
    const expectRequests = (count: number) => expect.poll(() => responses.length).toBe(count);
    await expectRequests(1);
    await page.clock.runFor(20_000);
    await expectRequests(2);
    responses[1]!.write('GIF');
    await page.waitForTimeout(300);
    await page.clock.runFor(20_000);
    await expectRequests(3);
    for (const chunk of ['GIF', '89', 'a']) {
      responses[2]!.write(chunk);
      await page.waitForTimeout(300);
      await page.clock.runFor(8000);
    }
    responses[2]!.end();
    expect(await size).toBe(6);
    expect(responses).toHaveLength(3);
  });

  it("on a slow connection doesn't make the app's own files time out while they wait for it", async () => {
    const responses = new Map<string | undefined, ServerResponse>();
    const store = await listen(createServer(({ url }, response) => void responses.set(url, response)));
    const { page } = await openDevice({ store });
    await page.clock.install();
    const sizes = page.evaluate(async () => {
      const { http, mediaCache } = window.device;
      const appCode = http.downloadAppFile(http.proxyUrl('https://cdn.quon.test/code'), 15_000);
      const files = await Promise.all([mediaCache.load('https://cdn.quon.test/a', 'a'), appCode]);
      return files.map(({ size }) => size);
    });
    await expect.poll(() => responses.size).toBe(2);
    for (const chunk of ['GIF', '89', 'a']) {
      responses.get('/cdn/a')!.write(chunk);
      await page.waitForTimeout(300);
      await page.clock.runFor(8000);
    }
    for (const response of responses.values()) response.end('!');
    expect(await sizes).toEqual([7, 1]);
  });

  it('is loaded even if the phone has no space to cache it', async () => {
    const store = await listen(createServer((_, response) => response.end('GIF89a')));
    const { page } = await openDevice({ store });
    const size = await page.evaluate(async () => {
      caches.open = () => Promise.reject(new DOMException('', 'QuotaExceededError'));
      return (await window.device.mediaCache.load('https://cdn.quon.test/a', 'a')).size;
    });
    expect(size).toBe(6);
  });

  it('is deleted from the cache after seven days', async () => {
    const store = await listen(createServer((_, response) => response.end('GIF89a')));
    const { page } = await openDevice({ store });
    await page.clock.install({ time: '2030-01-01T12:00:00' });
    const load = () =>
      page.evaluate(async () => void (await window.device.mediaCache.load('https://cdn.quon.test/a', 'a')));
    const isInCache = () =>
      page.evaluate(async () => (await window.device.mediaCache.find('a')) !== undefined);
    await load();
    await page.clock.setSystemTime('2030-01-07T12:00:00');
    expect(await isInCache()).toBe(true);
    await page.clock.setSystemTime('2030-01-08T12:00:01');
    expect(await isInCache()).toBe(false);
  });

  it('is uploaded with its headers, and the progress is reported', async () => {
    let received = '';
    const store = await listen(
      createServer(async (request, response) => {
        const size = Buffer.concat(await request.toArray()).length;
        received = `${request.method} ${request.url} ${request.headers.authorization} ${size}`;
        response.writeHead(request.url?.endsWith('refused') ? 403 : 200).end('AccessDenied');
      }),
    );
    const device = await openDevice({ store });
    const upload = (key: string) =>
      device.page.evaluate(async (name) => {
        const progress: number[] = [];
        await window.device.http.upload(
          `https://quon-im.oss.quon.test/${name}`,
          new Blob([new Uint8Array(2_000_000)]),
          {
            headers: { authorization: 'OSS id:signature' },
            onProgress: (sent, total) => progress.push(sent / total),
          },
        );
        return progress.at(-1);
      }, key);
    expect(await upload('a.jpg')).toBe(1);
    expect(received).toBe('PUT /quon-im.oss/a.jpg OSS id:signature 2000000');
    await expect(upload('refused')).rejects.toThrow('HTTP 403 AccessDenied');
    device.errors.length = 0;
  });
});

describe('the device layer', () => {
  it('reports presses of the back button, and can leave the app for the page that was open before', async () => {
    const { page, restart } = await openDevice();
    const previousPage = 'data:,before';
    await page.goto(previousPage);
    await restart();
    await ready(page);
    await page.evaluate(() => {
      const presses: string[] = [];
      const button = new window.device.BackButton(() => presses.push('back'));
      window.device.appLinks.listen((link) => presses.push(link));
      Object.assign(window, { presses, leave: () => button.leave() });
    });
    const presses = () => page.evaluate(() => (window as unknown as { presses: string[] }).presses);
    const goBack = () => page.evaluate(() => history.back());
    await goBack();
    await expect.poll(presses).toHaveLength(1);
    await goBack();
    await expect.poll(presses).toHaveLength(2);
    const link = 'quonapp://post?id=12';
    await openLink(page, link);
    await expect.poll(presses).toHaveLength(3);
    await goBack();
    await expect.poll(presses).toEqual(['back', 'back', link, 'back']);
    await openLink(page, link);
    await expect.poll(presses).toHaveLength(5);
    await page.evaluate(() => void setTimeout((window as unknown as { leave(): void }).leave));
    await expect.poll(() => page.url()).toBe(previousPage);
  });

  it('keeps the app open if the user presses the back button repeatedly without touching the page', async () => {
    const { page } = await openDevice();
    // The browser warns if the next press will leave the page.
    const warnings: unknown[] = [];
    const browser = await page.context().newCDPSession(page);
    browser.on('Audits.issueAdded', ({ issue }) =>
      warnings.push(issue.details.genericIssueDetails?.errorType),
    );
    await browser.send('Audits.enable');
    await page.evaluate(() => {
      const presses: number[] = [];
      new window.device.BackButton(() => presses.push(history.length));
      Object.assign(window, { presses });
    });
    const presses = () => page.evaluate(() => (window as unknown as { presses: number[] }).presses.length);
    await page.mouse.click(10, 10);
    warnings.length = 0;
    for (const press of [1, 2, 3]) {
      await page.goBack();
      await expect.poll(presses).toBe(press);
    }
    expect(warnings).toEqual([]);

    // The browser navigates even while the page is too busy to handle the presses.
    const busy = page.evaluate(() => {
      for (const end = performance.now() + 1000; performance.now() < end; );
    });
    for (let press = 1; press <= 3; press++) {
      const { currentIndex, entries } = await browser.send('Page.getNavigationHistory');
      void browser.send('Page.navigateToHistoryEntry', { entryId: entries[currentIndex - 1]!.id });
    }
    await busy;
    await expect.poll(presses).toBe(4);
  });

  it('receives the chosen files even if the user leaves the file dialog open for a long time', async () => {
    const { page } = await openDevice();
    const browser = await page.context().newCDPSession(page);
    await browser.send('Page.enable');
    await browser.send('Page.setInterceptFileChooserDialog', { enabled: true });
    const dialogOpened = new Promise<number>((resolve) =>
      browser.once('Page.fileChooserOpened', ({ backendNodeId }) => resolve(backendNodeId!)),
    );
    await page.evaluate(() => {
      void window.device
        .chooseFiles('image/*')
        .then(([file]) => Object.assign(window, { chosen: file!.name }));
    });
    const backendNodeId = await dialogOpened;
    // The browser does this in the background. It must not delete the file input while the dialog is open.
    await browser.send('HeapProfiler.collectGarbage');
    await browser.send('DOM.setFileInputFiles', { backendNodeId, files: ['backend/seed/photos/brook.jpg'] });
    await expect.poll(() => page.evaluate(() => (window as { chosen?: string }).chosen)).toBe('brook.jpg');
  });

  it('gives the preview of a transparent picture a white background, as in the JPEG that will be sent', async () => {
    const { page } = await openDevice();
    const background = await page.evaluate(async () => {
      const { files, gallery } = window.device;
      const drawing = new OffscreenCanvas(9, 9);
      drawing.getContext('2d')!.fillRect(4, 4, 1, 1);
      // Many apps use this name and type for all pictures.
      const file = new File([await drawing.convertToBlob()], 'drawing.jpg', { type: 'image/jpeg' });
      const { preview } = await gallery.add(file);
      const canvas = new OffscreenCanvas(1, 1).getContext('2d')!;
      canvas.drawImage(await createImageBitmap((await files.find(preview))!), 0, 0);
      return [...canvas.getImageData(0, 0, 1, 1).data];
    });
    expect(background).toEqual([255, 255, 255, 255]);
  });

  it('drops connections that have died unnoticed, so that later requests do not hang', async () => {
    const connections = new Set<net.Socket>();
    let deadConnections = new Set<net.Socket>();
    const host = await startHost({}, (request, response) => {
      connections.add(request.socket);
      if (deadConnections.has(request.socket)) return;
      if (request.method === 'HEAD') response.end();
      else files(request, response);
    });
    const { page } = await newPhone({ address: `http://${host}/device.html` });
    await ready(page);
    const sendRequests = () =>
      page.evaluate(() => {
        const signal = AbortSignal.timeout(10_000);
        const load = () => fetch('/device.html', { cache: 'no-store', signal }).then(({ ok }) => ok);
        return Promise.all(Array.from({ length: 6 }, load));
      });
    await sendRequests();
    deadConnections = new Set(connections);
    await page.evaluate(() => window.device.dropDeadConnections());
    expect(await sendRequests()).toEqual(Array(6).fill(true));
  });

  it('runs the app in one window at a time, and another window can take over', async () => {
    const { page } = await openDevice();
    const other = await page.context().newPage();
    await other.goto(page.url());
    await ready(other);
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
    await claim(other, 'takeOver');
    await expect.poll(() => page.title()).toBe('stopped');
    expect(await other.title()).not.toBe('stopped');
  });

  it('reports that there is no network', async () => {
    const device = await openDevice();
    const kinds = () => device.page.evaluate(() => window.device.networkKinds());
    expect(await kinds()).toEqual(['other']);
    await device.page.context().setOffline(true);
    expect(await kinds()).toEqual(['none']);
    device.errors.length = 0;
  });

  it('passes the payload of a tapped notification to the app, even if the tap opens the app', async () => {
    const { page, restart } = await openDevice({}, { permissions: ['notifications'] });
    const starting = page.context().waitForEvent('serviceworker');
    const start = () =>
      page.evaluate(() => {
        const notifications = new window.device.Notifications((payload) =>
          Object.assign(window, { payload }),
        );
        Object.assign(window, { notifications });
      });
    const show = (payload: string) =>
      page.evaluate((text) => {
        const { notifications } = window as unknown as { notifications: Notifications };
        return notifications.show({ id: 7, title: 'Ann', body: 'Hi', payload: text });
      }, payload);
    const tap = async () =>
      (await starting).evaluate(async () => {
        const { registration } = self as unknown as { registration: ServiceWorkerRegistration };
        const [notification] = await registration.getNotifications();
        const Tap = (self as unknown as { NotificationEvent: new (type: string, init: object) => Event })
          .NotificationEvent;
        self.dispatchEvent(new Tap('notificationclick', { notification }));
      });
    const payload = () => page.evaluate(() => (window as unknown as { payload?: string }).payload);

    await start();
    // Simulate a lost connection while the service worker is registered for the first notification.
    await page.evaluate(() => {
      const { serviceWorker } = navigator;
      const register = serviceWorker.register.bind(serviceWorker);
      serviceWorker.register = async () => {
        serviceWorker.register = register;
        throw new TypeError('Failed to fetch');
      };
    });
    await expect(show('{}')).rejects.toThrow('Failed to fetch');
    expect(await show('{"link":"quonapp://user?id=5"}')).toBe(true);
    await tap();
    await expect.poll(payload).toBe('{"link":"quonapp://user?id=5"}');

    await show('{"link":"quonapp://user?id=6"}');
    await page.goto('about:blank');
    await tap();
    await restart();
    await ready(page);
    await start();
    await expect.poll(payload).toBe('{"link":"quonapp://user?id=6"}');
  });

  it('removes its notifications from the phone, including those from an earlier run', async () => {
    const { page, restart } = await openDevice({}, { permissions: ['notifications'] });
    const starting = page.context().waitForEvent('serviceworker');
    await page.evaluate(() =>
      new window.device.Notifications(() => {}).show({ id: 7, title: 'Ann', body: 'Hi', payload: '{}' }),
    );
    const worker = await starting;
    const count = () =>
      worker.evaluate(async () => {
        const { registration } = self as unknown as { registration: ServiceWorkerRegistration };
        return (await registration.getNotifications()).length;
      });
    expect(await count()).toBe(1);
    await restart();
    await ready(page);
    await page.evaluate(() => new window.device.Notifications(() => {}).clear());
    await expect.poll(count).toBe(0);
  });
});
