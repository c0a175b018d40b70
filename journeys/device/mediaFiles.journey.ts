/*
 * Runs the device layer in a browser page against small HTTP servers that the tests script, and
 * compares what the page got with what the server saw. Code within `page.evaluate` runs in the
 * browser, so it can't use variables of the test and hands back its result as the return value.
 * Several servers record requests or hold their responses open, which lets a test decide when a
 * download makes progress. Tests about time replace the page's clock and move it by hand.
 */
import { createServer, type ServerResponse } from 'node:http';
import { describe, expect, it } from 'vitest';
import { PARALLEL_DOWNLOADS } from '@/device/DownloadQueue';
import { listen } from '../../host/hostForTests';
import { buildDevicePage } from './openDevicePage';

const { openDevice } = buildDevicePage();

/** The app only checks the first bytes of a picture, so these are enough. */
const PICTURE = 'GIF89a';

describe('a media file', () => {
  it('is downloaded only once, even if several views show it', async () => {
    const requests: { url?: string; referer?: string }[] = [];
    const store = await listen(
      createServer(({ url, headers }, response) => {
        // Must come before the status is chosen: the first request then sees a length of 1 and
        // gets 500, and later ones get 200.
        requests.push({ url, referer: headers.referer });
        // The first request fails, and the app repeats it.
        const status = requests.length === 1 ? 500 : 200;
        response.writeHead(status, { 'content-type': 'image/gif' }).end(PICTURE);
      }),
    );
    const { page, allowErrors, restart } = await openDevice({ store });
    allowErrors(/status of 500/);
    const showInThreeViews = () =>
      page.evaluate(async () => {
        const { mediaCache, objectUrls } = window.device;
        // Views can have different signed URLs for the same picture.
        const show = (signature: string) =>
          objectUrls.show('/a.gif', () =>
            mediaCache.load(`https://cdn.quon.test/a.gif?s=${signature}`, '/a.gif', {
              referer: 'https://r.quon.test',
            }),
          );
        // Both views start before either has loaded, so the second one must join the download of
        // the first. The third one below is shown after loading, and its `url` is read without
        // waiting, so it must be there at once.
        const [first, second] = [show('1'), show('2')];
        const url = await first.loaded;
        return {
          isShared: url === (await second.loaded) && url === show('3').url,
          text: await (await fetch(url)).text(),
          cachedBytes: await mediaCache.size(),
        };
      });
    const shown = { isShared: true, text: PICTURE, cachedBytes: PICTURE.length };
    expect(await showInThreeViews()).toEqual(shown);
    await restart();
    expect(await showInThreeViews()).toEqual(shown);
    const request = { url: '/cdn/a.gif?s=1', referer: 'https://r.quon.test' };
    // Two requests for both rounds: the failed one and its repeat. Both have the signature 1, so
    // neither the second view nor the page after the restart has asked the server.
    expect(requests).toEqual([request, request]);
  });

  // Omitted fields fall back to a successful response with a picture, so a test names only what
  // differs.
  interface StoreResponse {
    status?: number;
    type?: string;
    body?: string;
  }

  /**
   * Downloads a picture and a map tile, uploads a file and checks a video. The server answers each request
   * with the given response.
   */
  async function accessStore({ status = 200, type = 'image/gif', body = PICTURE }: StoreResponse) {
    const store = await listen(
      createServer((request, response) => {
        // Reads and discards the body that an upload sends, so that it doesn't stay unread in the
        // connection.
        request.resume();
        response.writeHead(status, { 'content-type': type }).end(body);
      }),
    );
    const { page, allowErrors } = await openDevice({ store });
    allowErrors(/status of (429|500)/);
    return page.evaluate(async () => {
      const { fileTransfers, http, mapTiles, mediaCache } = window.device;
      const url = 'https://cdn.quon.test/a';
      // Classifies the error within the page, where the original error object exists, and turns it
      // into a string that can leave `page.evaluate`. Because a rejection becomes a value, one
      // failed operation doesn't hide the results of the others.
      const resultOf = (work: Promise<unknown>) =>
        work.then(
          () => 'succeeded',
          (error) => (http.isTemporaryFailure(error) ? 'temporarily unavailable' : 'failed'),
        );
      return {
        picture: await resultOf(mediaCache.load(url, 'a')),
        upload: await resultOf(fileTransfers.upload(url, new Blob(['a']))),
        map: await resultOf(mapTiles(false, 'zh')(1, 0, 0)),
        isVideoReachable: await http.isMediaServerReachable(http.proxyUrl(url)),
      };
    });
  }

  // The status stays at the default of 200, so only the type and the body show that this isn't the
  // requested file.
  const loginPage = { type: 'text/html', body: '<h1>Welcome</h1>' };

  // An upload counts as failed if the server itself refuses it, even if the server is only overloaded. The
  // login page of a Wi-Fi network doesn't come from the server, so a later attempt can succeed.
  it.each<[string, StoreResponse, upload: string]>([
    ['a Wi-Fi network’s login page replaces it', loginPage, 'temporarily unavailable'],
    ['the server is overloaded', { status: 429 }, 'failed'],
    ['the server fails', { status: 500 }, 'failed'],
  ])('counts as temporarily unavailable if %s', async (_, response, upload) => {
    expect(await accessStore(response)).toEqual({
      picture: 'temporarily unavailable',
      upload,
      map: 'failed',
      isVideoReachable: false,
    });
  });

  it('counts as temporarily unavailable if the response is empty', async () => {
    // The empty body comes with status 200 and the type of a picture, so only its length shows the
    // failure. `toMatchObject` leaves the upload and the video out of the comparison.
    expect(await accessStore({ body: '' })).toMatchObject({
      picture: 'temporarily unavailable',
      map: 'failed',
    });
  });

  it('can be downloaded and uploaded', async () => {
    expect(await accessStore({})).toEqual({
      picture: 'succeeded',
      upload: 'succeeded',
      map: 'succeeded',
      isVideoReachable: true,
    });
  });

  it('with an invalid URL fails without blocking other downloads', async () => {
    const store = await listen(createServer((_, response) => response.end(PICTURE)));
    const { page, allowErrors } = await openDevice({ store });
    allowErrors(/status of 403/);
    const outcomes = await page.evaluate(async () => {
      const { http, mediaCache } = window.device;
      const load = (url: string) =>
        mediaCache.load(url, url).then(
          () => 'loaded',
          (error) => (http.isTemporaryFailure(error) ? 'temporarily unavailable' : 'failed'),
        );
      // The four invalid URLs come first and are as many as the downloads that can run at the same
      // time. If a failed download kept its place, the valid one would never start.
      return Promise.all(['a', 'b', 'c', 'd', 'https://cdn.quon.test/a'].map(load));
    });
    expect(outcomes).toEqual(['failed', 'failed', 'failed', 'failed', 'loaded']);
  });

  it('on the open page is downloaded before files of pages that the user has closed', async () => {
    const requests: { url?: string; response: ServerResponse }[] = [];
    // Holds the responses open, so that the downloads occupy their places until the test ends
    // them.
    const store = await listen(createServer(({ url }, response) => void requests.push({ url, response })));
    const { page } = await openDevice({ store });
    await page.evaluate(() => {
      const { mediaCache, objectUrls } = window.device;
      const show = (key: string) =>
        objectUrls.show(key, () => mediaCache.load(`https://cdn.quon.test/${key}`, key));
      // Releases each view right after showing it, as a closed page does. Only `now` stays in use.
      for (const key of 'abcdef') show(key).release();
      show('now');
    });
    await expect.poll(() => requests.length).toBe(PARALLEL_DOWNLOADS);
    // Wait until all downloads are queued. Each of them first searches the cache, and this search runs after
    // theirs.
    await page.evaluate(() => window.device.mediaCache.find('now'));
    // Frees a single place. `a` to `d` were requested first, so `now` must overtake `e` and `f`,
    // which were queued before it.
    requests[0]!.response.end(PICTURE);
    await expect.poll(() => requests.length).toBe(PARALLEL_DOWNLOADS + 1);
    expect(requests.at(-1)!.url).toBe('/cdn/now');
    // `e` and `f` aren't in this list yet. They are requested once these responses have freed more
    // places, and must keep their order.
    for (const { response } of requests) response.end(PICTURE);
    await expect
      .poll(() => requests.slice(PARALLEL_DOWNLOADS + 1).map(({ url }) => url))
      .toEqual(['/cdn/e', '/cdn/f']);
  });

  it('is downloaded again after the cache was cleared', async () => {
    let requests = 0;
    // Allows the browser's own HTTP cache to keep the response for a day. If the second load were
    // answered from there, it would return `GIF89a1` again.
    const headers = { 'content-type': 'image/gif', 'cache-control': 'public, max-age=86400' };
    const store = await listen(
      createServer((_, response) => void response.writeHead(200, headers).end(`GIF89a${++requests}`)),
    );
    const { page } = await openDevice({ store });
    const load = () =>
      page.evaluate(async () => {
        const file = await window.device.mediaCache.load('https://cdn.quon.test/a', 'a');
        // Cleared before the text is read, so the returned file must stay readable without its
        // cached copy.
        await window.device.mediaCache.clear();
        return file.text();
      });
    expect([await load(), await load()]).toEqual(['GIF89a1', 'GIF89a2']);
  });

  it('is requested again only if the download has stopped receiving data', async () => {
    const responses: ServerResponse[] = [];
    const store = await listen(createServer((_, response) => void responses.push(response)));
    const { page } = await openDevice({ store });
    // Installed before the download starts, so that the timers of the download follow the clock
    // that `runFor` moves.
    await page.clock.install();
    const size = page.evaluate(
      async () => (await window.device.mediaCache.load('https://cdn.quon.test/a', 'a')).size,
    );
    const expectRequests = (count: number) => expect.poll(() => responses.length).toBe(count);
    await expectRequests(1);
    // The first response has sent nothing for 20 seconds, so the app must request the file again.
    await page.clock.runFor(20_000);
    await expectRequests(2);
    responses[1]!.write('GIF');
    // This waits in real time, because the piece has to reach the page before the clock jumps.
    // Otherwise the download would look as if it had received nothing.
    await page.waitForTimeout(300);
    await page.clock.runFor(20_000);
    await expectRequests(3);
    // Each pause of 8 seconds is shorter than the 20 seconds above, but together they last 24. No
    // fourth request may follow, so the time has to count from the last received data, not from
    // the start of the download.
    for (const chunk of ['GIF', '89', 'a']) {
      responses[2]!.write(chunk);
      await page.waitForTimeout(300);
      await page.clock.runFor(8000);
    }
    responses[2]!.end();
    // Only the pieces of the third response count: 3 + 2 + 1 = 6 bytes. With the `GIF` of the
    // abandoned second response it would be 9.
    expect(await size).toBe(PICTURE.length);
    expect(responses).toHaveLength(3);
  });

  it('that downloads slowly doesn’t cause a timeout for app code that is waiting to download', async () => {
    const responses = new Map<string | undefined, ServerResponse>();
    // Stored by URL, because either of the two requests can arrive first.
    const store = await listen(createServer(({ url }, response) => void responses.set(url, response)));
    const { page } = await openDevice({ store });
    await page.clock.install();
    const sizes = page.evaluate(async () => {
      const { fileTransfers, http, mediaCache } = window.device;
      const appCode = fileTransfers.downloadAppFile(http.proxyUrl('https://cdn.quon.test/code'), 15_000);
      const files = await Promise.all([mediaCache.load('https://cdn.quon.test/a', 'a'), appCode]);
      return files.map(({ size }) => size);
    });
    await expect.poll(() => responses.size).toBe(2);
    // Only the media file receives data, for 3 x 8 = 24 seconds. That exceeds the 15 seconds given
    // to the app code, whose download must not time out meanwhile.
    for (const chunk of ['GIF', '89', 'a']) {
      responses.get('/cdn/a')!.write(chunk);
      await page.waitForTimeout(300);
      await page.clock.runFor(8000);
    }
    for (const response of responses.values()) response.end('!');
    // The final `!` adds one byte to each response: 3 + 2 + 1 + 1 = 7 for the media file, and 1
    // for the code.
    expect(await sizes).toEqual([7, 1]);
  });

  it('is loaded even if the phone has no space to cache it', async () => {
    const store = await listen(createServer((_, response) => response.end(PICTURE)));
    const { page } = await openDevice({ store });
    const size = await page.evaluate(async () => {
      // Browsers use this error name when an origin exceeds its storage quota. The load must then
      // still return the downloaded file.
      caches.open = () => Promise.reject(new DOMException('', 'QuotaExceededError'));
      return (await window.device.mediaCache.load('https://cdn.quon.test/a', 'a')).size;
    });
    expect(size).toBe(PICTURE.length);
  });

  it('is deleted from the cache after seven days', async () => {
    const store = await listen(createServer((_, response) => response.end(PICTURE)));
    const { page } = await openDevice({ store });
    await page.clock.install({ time: '2030-01-01T12:00:00' });
    const load = () =>
      page.evaluate(async () => void (await window.device.mediaCache.load('https://cdn.quon.test/a', 'a')));
    // Uses `find` instead of `load`, which would download an expired file again and so hide that
    // it was deleted.
    const isInCache = () =>
      page.evaluate(async () => (await window.device.mediaCache.find('a')) !== undefined);
    await load();
    await page.clock.setSystemTime('2030-01-07T12:00:00');
    expect(await isInCache()).toBe(true);
    // One second more than seven days after the load at noon on January 1. The check above comes
    // after six days, when the file must still be there.
    await page.clock.setSystemTime('2030-01-08T12:00:01');
    expect(await isInCache()).toBe(false);
  });

  it('is uploaded with the given HTTP headers, and the progress is reported', async () => {
    let received = '';
    const store = await listen(
      createServer(async (request, response) => {
        // Reads the whole body before answering, so the size covers all bytes that were sent.
        const size = Buffer.concat(await request.toArray()).length;
        received = `${request.method} ${request.url} ${request.headers.authorization} ${size}`;
        response.writeHead(request.url?.endsWith('refused') ? 403 : 200).end('AccessDenied');
      }),
    );
    const { page, allowErrors } = await openDevice({ store });
    allowErrors(/status of 403/);
    const upload = (key: string) =>
      page.evaluate(async (name) => {
        const progress: number[] = [];
        await window.device.fileTransfers.upload(
          `https://quon-im.oss.quon.test/${name}`,
          new Blob([new Uint8Array(2_000_000)]),
          {
            headers: { authorization: 'OSS id:signature' },
            onProgress: (sent, total) => progress.push(sent / total),
          },
        );
        // The last report must be exactly 1, which means that the sent bytes have reached the
        // total.
        return progress.at(-1);
      }, key);
    expect(await upload('a.jpg')).toBe(1);
    // The app reaches the store through a proxy path, so `quon-im.oss.quon.test/a.jpg` arrives as
    // `/quon-im.oss/a.jpg`. This check must come before the next upload, which overwrites
    // `received`.
    expect(received).toBe('PUT /quon-im.oss/a.jpg OSS id:signature 2000000');
    await expect(upload('refused')).rejects.toThrow('HTTP 403 AccessDenied');
  });
});
