import { createServer, type ServerResponse } from 'node:http';
import * as net from 'node:net';
import type { Page } from 'playwright-core';
import { describe, expect, it } from 'vitest';
import type { Notifications } from '@/device/notifications';
import { listen, startHost } from '../../host/hostForTests';
import { builtPage } from '../support/builtPage';
import { fillWithMedia, isCached } from '../support/fillWithMedia';
import { freeze } from '../support/freeze';
import { openLink } from '../support/openLink';
import { type PhoneOptions, phone } from '../support/phone';

const files = builtPage(import.meta.dirname, 'device.html');

async function openDevice(servers: Parameters<typeof startHost>[0] = {}, options: PhoneOptions = {}) {
  const address = `http://${await startHost(servers, files)}/device.html`;
  const opened = await phone({ ...options, address });
  await ready(opened.page);
  return opened;
}

const ready = (page: Page) => page.waitForFunction(() => 'device' in window);

describe('storage', () => {
  it('keeps what was written last when the app is closed at once', async () => {
    const device = await openDevice();
    await device.page.evaluate(async () => {
      const { preferences, protectedPreferences } = window.device;
      await protectedPreferences.write('token', 'secret');
      preferences.write('theme_code', '"1"');
      preferences.write('theme_code', '"2"');
    });
    await device.restart();
    await ready(device.page);
    const kept = await device.page.evaluate(async () => {
      const { preferences, protectedPreferences } = window.device;
      return [...(await preferences.readAll()), ...(await protectedPreferences.readAll())];
    });
    expect(kept).toEqual([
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

  it('writes all entries of a table or none', async () => {
    const { page } = await openDevice();
    const left = await page.evaluate(async () => {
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
      await table.remove(['gone']);
      return { failure, keys: await table.keys(), missing: await table.read('b') };
    });
    expect(left).toEqual({ failure: 'DataCloneError', keys: ['a'], missing: undefined });
  });

  it('goes on after the phone has ended the connection, or another window has brought a newer app', async () => {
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

  it('holds up no newer app in another window while the browser has frozen its own', async () => {
    const { page } = await openDevice();
    const other = await page.context().newPage();
    await other.route('**/newer', (route) => route.fulfill({ contentType: 'text/html', body: '' }));
    await other.goto(new URL('/newer', page.url()).href);
    const thawing = freeze(page);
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
  it('carries bytes, and tells an end from a break and from a refusal', async () => {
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
    const talk = (port: number, text: string) =>
      page.evaluate(
        async ({ port, text }) => {
          const heard: string[] = [];
          const socket = await window.device.openSocket('127.0.0.1', port);
          const over = new Promise<void>((resolve) => {
            socket.listen({
              data: (chunk) => {
                heard.push(new TextDecoder().decode(chunk));
                resolve();
              },
              end: () => resolve(void heard.push('ended')),
              error: (error) => resolve(void heard.push(String(error))),
            });
          });
          await socket.write(new TextEncoder().encode(text));
          await over;
          return heard;
        },
        { port, text },
      );
    expect(await talk(im.port, 'hello')).toEqual(['hello']);
    expect(await talk(im.port, 'end')).toEqual(['ended']);
    expect(await talk(im.port, 'break')).toEqual(['Error: Connection reset']);
  });

  it('fails to open when nobody listens', async () => {
    const im = { host: '127.0.0.1', port: 1, tls: false };
    const { page } = await openDevice({ im });
    const opening = page.evaluate(() => window.device.openSocket('127.0.0.1', 1));
    await expect(opening).rejects.toThrow('Connection refused');
  });
});

describe('media', () => {
  it('is downloaded once with its Referer, after a failure again, and shown under one address', async () => {
    const asked: unknown[] = [];
    const store = await listen(
      createServer((request, response) => {
        asked.push([request.url, request.headers.referer]);
        response.writeHead(asked.length === 1 ? 500 : 200, { 'content-type': 'image/png' }).end('GIF89a…');
      }),
    );
    const device = await openDevice({ store });
    // The failure on purpose shows in the console.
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
        const address = await first.loaded;
        return {
          isShared: address === (await second.loaded) && address === show('3').address,
          text: await (await fetch(address)).text(),
          size: await mediaCache.size(),
        };
      });
    expect(await load()).toEqual({ isShared: true, text: 'GIF89a…', size: 9 });
    await device.restart();
    await ready(device.page);
    expect(await load()).toEqual({ isShared: true, text: 'GIF89a…', size: 9 });
    expect(asked).toEqual(Array(2).fill(['/cdn/a.png?s=1', 'https://r.quon.test']));
    expect(device.errors.splice(0)).toHaveLength(1);
  });

  it('comes later when a hotel’s login page answers in its place, or somebody who can’t now', async () => {
    const loginPage = { status: 200, type: 'text/html', body: '<h1>Welcome</h1>' };
    const picture = { status: 200, type: 'image/gif', body: 'GIF89a' };
    let answer = loginPage;
    const store = await listen(
      createServer((request, response) => {
        request.resume();
        response.writeHead(answer.status, { 'content-type': answer.type }).end(answer.body);
      }),
    );
    const { page, errors } = await openDevice({ store });
    const ask = () =>
      page.evaluate(async () => {
        const { http, mapTiles, mediaCache } = window.device;
        const address = 'https://cdn.quon.test/a';
        const outcome = (work: Promise<unknown>) =>
          work.then(
            () => 'there',
            (error) => (http.isTemporaryFailure(error) ? 'later' : 'failed'),
          );
        return {
          picture: await outcome(mediaCache.load(address, 'a')),
          upload: await outcome(http.upload(address, new Blob(['a']))),
          video: await http.isInReach(http.upstreamAddress(address)),
          map: await outcome(mapTiles(false, 'zh')(1, 0, 0)),
        };
      });
    const missing = { picture: 'later', upload: 'failed', video: false, map: 'failed' };
    expect(await ask()).toEqual(missing);
    for (const status of [429, 500]) {
      answer = { ...picture, status };
      expect(await ask()).toEqual(missing);
    }
    answer = { ...picture, body: '' };
    expect(await ask()).toMatchObject({ picture: 'later', map: 'failed' });
    answer = picture;
    expect(await ask()).toEqual({ picture: 'there', upload: 'there', video: true, map: 'there' });
    // The refusals on purpose show in the console.
    errors.length = 0;
  });

  it('is given up when its address is none, as another client may send it, and holds up nothing', async () => {
    const store = await listen(createServer((_, response) => response.end('GIF89a')));
    const { page, errors } = await openDevice({ store });
    const outcomes = await page.evaluate(async () => {
      const { http, mediaCache } = window.device;
      const load = (address: string) => mediaCache.load(address, address).then(({ size }) => size);
      const wrong = [...'abcd'].map((address) => load(address).catch(http.isTemporaryFailure));
      return Promise.all([...wrong, load('https://cdn.quon.test/a')]);
    });
    expect(outcomes).toEqual([false, false, false, false, 6]);
    errors.length = 0;
  });

  it('comes before all that was on its way to a page which the user has left', async () => {
    const asked: [path: string | undefined, answer: ServerResponse][] = [];
    const store = await listen(createServer(({ url }, response) => void asked.push([url, response])));
    const { page } = await openDevice({ store });
    await page.evaluate(() => {
      const { mediaCache, objectUrls } = window.device;
      const show = (key: string) =>
        objectUrls.show(key, () => mediaCache.load(`https://cdn.quon.test/${key}`, key));
      for (const key of 'abcdef') show(key).release();
      show('now');
    });
    await expect.poll(() => asked.length).toBe(4);
    // By now the phone knows of the others, too, that it hasn't kept them.
    await page.evaluate(() => window.device.mediaCache.find('now'));
    asked[0]![1].end('GIF89a');
    await expect.poll(() => asked.length).toBe(5);
    expect(asked[4]![0]).toBe('/cdn/now');
    for (const [, answer] of asked) answer.end('GIF89a');
    await expect.poll(() => asked.slice(5).map(([path]) => path)).toEqual(['/cdn/e', '/cdn/f']);
  });

  it('is gone with the cache: the browser keeps no other copy', async () => {
    let requests = 0;
    const answer = { 'content-type': 'image/gif', 'cache-control': 'public, max-age=86400' };
    const store = await listen(
      createServer((_, response) => void response.writeHead(200, answer).end(`GIF89a${++requests}`)),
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

  it('comes over another line when the first one has died without a word, however slow the next one is', async () => {
    const answers: ServerResponse[] = [];
    const store = await listen(createServer((_, response) => void answers.push(response)));
    const { page } = await openDevice({ store });
    await page.clock.install();
    const size = page.evaluate(
      async () => (await window.device.mediaCache.load('https://cdn.quon.test/a', 'a')).size,
    );
    const isAsked = (times: number) => expect.poll(() => answers.length).toBe(times);
    await isAsked(1);
    await page.clock.runFor(20_000);
    await isAsked(2);
    answers[1]!.write('GIF');
    await page.waitForTimeout(300);
    await page.clock.runFor(20_000);
    await isAsked(3);
    for (const piece of ['GIF', '89', 'a']) {
      answers[2]!.write(piece);
      await page.waitForTimeout(300);
      await page.clock.runFor(8000);
    }
    answers[2]!.end();
    expect(await size).toBe(6);
    expect(answers).toHaveLength(3);
  });

  it('lets the app’s own files wait for their turn on a slow line', async () => {
    const answers = new Map<string | undefined, ServerResponse>();
    const store = await listen(createServer(({ url }, response) => void answers.set(url, response)));
    const { page } = await openDevice({ store });
    await page.clock.install();
    const sizes = page.evaluate(async () => {
      const { http, mediaCache } = window.device;
      const own = http.receive(http.upstreamAddress('https://cdn.quon.test/code'), 15_000);
      const files = await Promise.all([mediaCache.load('https://cdn.quon.test/a', 'a'), own]);
      return files.map(({ size }) => size);
    });
    await expect.poll(() => answers.size).toBe(2);
    for (const piece of ['GIF', '89', 'a']) {
      answers.get('/cdn/a')!.write(piece);
      await page.waitForTimeout(300);
      await page.clock.runFor(8000);
    }
    for (const answer of answers.values()) answer.end('!');
    expect(await sizes).toEqual([7, 1]);
  });

  it('shows also where the phone has no room for a copy', async () => {
    const store = await listen(createServer((_, response) => response.end('GIF89a')));
    const { page } = await openDevice({ store });
    const size = await page.evaluate(async () => {
      caches.open = () => Promise.reject(new DOMException('', 'QuotaExceededError'));
      return (await window.device.mediaCache.load('https://cdn.quon.test/a', 'a')).size;
    });
    expect(size).toBe(6);
  });

  it('leaves the phone after seven days', async () => {
    const store = await listen(createServer((_, response) => response.end('GIF89a')));
    const { page } = await openDevice({ store });
    await page.clock.install({ time: '2030-01-01T12:00:00' });
    const load = () =>
      page.evaluate(async () => void (await window.device.mediaCache.load('https://cdn.quon.test/a', 'a')));
    const isKept = () => page.evaluate(async () => (await window.device.mediaCache.find('a')) !== undefined);
    await load();
    await page.clock.setSystemTime('2030-01-07T12:00:00');
    expect(await isKept()).toBe(true);
    await page.clock.setSystemTime('2030-01-08T12:00:01');
    expect(await isKept()).toBe(false);
  });

  it('is uploaded with its headers while the page hears how far it is', async () => {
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

describe('the phone itself', () => {
  it('reports presses of the back button, also after an app link, and leads back to what was there before the app', async () => {
    const { page, restart } = await openDevice();
    const before = 'data:,before';
    await page.goto(before);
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
    await expect.poll(() => page.url()).toBe(before);
  });

  it('keeps the app open however often its user presses back without a touch in between', async () => {
    const { page } = await openDevice();
    // The browser says when the next press will leave.
    const leaving: unknown[] = [];
    const browser = await page.context().newCDPSession(page);
    browser.on('Audits.issueAdded', ({ issue }) =>
      leaving.push(issue.details.genericIssueDetails?.errorType),
    );
    await browser.send('Audits.enable');
    await page.evaluate(() => {
      const presses: number[] = [];
      new window.device.BackButton(() => presses.push(history.length));
      Object.assign(window, { presses });
    });
    const presses = () => page.evaluate(() => (window as unknown as { presses: number[] }).presses.length);
    await page.mouse.click(10, 10);
    leaving.length = 0;
    for (const press of [1, 2, 3]) {
      await page.goBack();
      await expect.poll(presses).toBe(press);
    }
    expect(leaving).toEqual([]);

    // The browser itself goes on while the page is too busy to hear of it.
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

  it('gets the files that its user takes his time to choose', async () => {
    const { page } = await openDevice();
    const browser = await page.context().newCDPSession(page);
    await browser.send('Page.enable');
    await browser.send('Page.setInterceptFileChooserDialog', { enabled: true });
    const asked = new Promise<number>((resolve) =>
      browser.once('Page.fileChooserOpened', ({ backendNodeId }) => resolve(backendNodeId!)),
    );
    await page.evaluate(() => {
      void window.device
        .chooseFiles('image/*')
        .then(([file]) => Object.assign(window, { chosen: file!.name }));
    });
    const backendNodeId = await asked;
    // As the browser does in the background: only what somebody still refers to stays.
    await browser.send('HeapProfiler.collectGarbage');
    await browser.send('DOM.setFileInputFiles', { backendNodeId, files: ['backend/seed/photos/brook.jpg'] });
    await expect.poll(() => page.evaluate(() => (window as { chosen?: string }).chosen)).toBe('brook.jpg');
  });

  it('shows a drawing on clear ground as others will get it, not black on black', async () => {
    const { page } = await openDevice();
    const ground = await page.evaluate(async () => {
      const { files, gallery } = window.device;
      const drawing = new OffscreenCanvas(9, 9);
      drawing.getContext('2d')!.fillRect(4, 4, 1, 1);
      // Many apps call all pictures that.
      const file = new File([await drawing.convertToBlob()], 'drawing.jpg', { type: 'image/jpeg' });
      const { preview } = await gallery.add(file);
      const seen = new OffscreenCanvas(1, 1).getContext('2d')!;
      seen.drawImage(await createImageBitmap((await files.find(preview))!), 0, 0);
      return [...seen.getImageData(0, 0, 1, 1).data];
    });
    expect(ground).toEqual([255, 255, 255, 255]);
  });

  it('gives up connections that have died without a word, before somebody waits for them', async () => {
    const lines = new Set<net.Socket>();
    let dead = new Set<net.Socket>();
    const host = await startHost({}, (request, response) => {
      lines.add(request.socket);
      if (dead.has(request.socket)) return;
      if (request.method === 'HEAD') response.end();
      else files(request, response);
    });
    const { page } = await phone({ address: `http://${host}/device.html` });
    await ready(page);
    const ask = () =>
      page.evaluate(() => {
        const signal = AbortSignal.timeout(10_000);
        const load = () => fetch('/device.html', { cache: 'no-store', signal }).then(({ ok }) => ok);
        return Promise.all(Array.from({ length: 6 }, load));
      });
    await ask();
    dead = new Set(lines);
    await page.evaluate(() => window.device.dropDeadConnections());
    expect(await ask()).toEqual(Array(6).fill(true));
  });

  it('runs the app in one window, which another may take over', async () => {
    const { page } = await openDevice();
    const other = await page.context().newPage();
    await other.goto(page.url());
    await ready(other);
    const claim = (where: Page, how: 'claim' | 'takeOver') =>
      where.evaluate<unknown, typeof how>(
        (name) =>
          window.device.singleInstance[name](() => {
            document.title = 'stopped';
          }),
        how,
      );
    expect(await claim(page, 'claim')).toBe(true);
    expect(await claim(other, 'claim')).toBe(false);
    await claim(other, 'takeOver');
    await expect.poll(() => page.title()).toBe('stopped');
    expect(await other.title()).not.toBe('stopped');
  });

  it('knows when there is no network', async () => {
    const device = await openDevice();
    const kinds = () => device.page.evaluate(() => window.device.networkKinds());
    expect(await kinds()).toEqual(['other']);
    await device.page.context().setOffline(true);
    expect(await kinds()).toEqual(['none']);
    device.errors.length = 0;
  });

  it('hands the payload of a tapped notification to the app, also to one that the tap opens', async () => {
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
    // The line may break off just as the first one comes.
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

  it('takes back what still lies among the phone’s notifications, also from an earlier run', async () => {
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
