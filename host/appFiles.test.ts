/*
 * Tests appFiles through real HTTP requests to a host that serves a temporary folder. Each test
 * gets its own folder and host, and the tests check compression, caching headers, the fallback to
 * index.html, and the answers to failures and bad paths.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import files from 'node:fs/promises';
import { syncBuiltinESMExports } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { appFiles } from './appFiles';
import { startHost } from './hostForTests';

const script = 'start()'.repeat(1000);
const indexHtml = '<title>Quon</title>';

describe('the web server for the app’s files', () => {
  let host: string;
  beforeEach(async () => {
    const folder = mkdtempSync(join(tmpdir(), 'dist-'));
    onTestFinished(() => rmSync(folder, { recursive: true }));
    mkdirSync(join(folder, 'app/build'), { recursive: true });
    // This file lies next to the served folder, so a path that escaped from the folder would find
    // it and not return 404.
    writeFileSync(join(folder, 'secret.txt'), 'secret');
    writeFileSync(join(folder, 'app/index.html'), indexHtml);
    writeFileSync(join(folder, 'app/build/main-1a2b.js'), script);
    // A new appFiles starts with an empty cache of compressed files. The test of the temporary
    // error relies on this, because a cached script wouldn't be read again.
    host = await startHost({}, appFiles(join(folder, 'app')));
  });

  const get = (path: string, headers: HeadersInit = {}) => fetch(`http://${host}${path}`, { headers });

  it('sends build files compressed, and lets browsers cache them forever', async () => {
    // The server prefers br, although gzip comes first here. fetch decompresses the body, so the
    // text can be compared with the original.
    const response = await get('/build/main-1a2b.js', { 'accept-encoding': 'gzip, br' });
    expect(await response.text()).toBe(script);
    expect(response.headers.get('content-encoding')).toBe('br');
    expect(response.headers.get('content-type')).toContain('text/javascript');
    expect(response.headers.get('cache-control')).toContain('immutable');
  });

  it('sends index.html for every page, and makes browsers check for a newer version each time', async () => {
    // The path without its query has no file extension, so the server treats it as a page.
    const response = await get('/convo_message_main?id=1');
    expect(response.status).toBe(200);
    expect(await response.text()).toBe(indexHtml);
    expect(response.headers.get('cache-control')).toBe('no-cache');
    // appFiles doesn't set this header itself, so this also checks what the host adds around it.
    expect(response.headers.get('cross-origin-opener-policy')).toBe('same-origin');
  });

  it('returns 304 for a file that the browser already has', async () => {
    // The etag consists of the file's size and modification time, which stay the same between the
    // two requests.
    const etag = (await get('/')).headers.get('etag')!;
    expect((await get('/', { 'if-none-match': etag })).status).toBe(304);
  });

  it('serves a file again after a temporary error, which browsers don’t cache', async () => {
    const read = vi.spyOn(files, 'readFile').mockRejectedValueOnce(new Error('Too many open files'));
    // appFiles imports readFile by name, and such imports see the spy only after this call. The
    // same is needed after mockRestore, or they would keep the spy.
    syncBuiltinESMExports();
    // Compressed files are read with readFile, uncompressed ones are streamed. The accepted
    // encoding therefore makes the request reach the spy.
    const getScript = () => get('/build/main-1a2b.js', { 'accept-encoding': 'br' });
    const failed = await getScript();
    expect(failed.status).toBe(404);
    expect(failed.headers.has('cache-control')).toBe(false);
    // The spy fails only once, and the failed entry has left the cache, so this request reads the
    // file again.
    expect(await (await getScript()).text()).toBe(script);
    read.mockRestore();
    syncBuiltinESMExports();
  });

  // "/..%2fsecret.txt" is decoded to "/../secret.txt" and normalized to "/secret.txt", which
  // doesn't exist inside the folder. "/%.js" fails while it is decoded, and that error also
  // becomes a 404.
  it.each([
    ['a missing file', '/build/gone.js'],
    ['a file outside the folder', '/%2e%2e/secret.txt'],
    ['a file outside the folder, with an encoded slash', '/..%2fsecret.txt'],
    ['a malformed path', '/%.js'],
  ])('returns 404 for %s', async (_, path) => {
    expect((await get(path)).status).toBe(404);
  });
});
