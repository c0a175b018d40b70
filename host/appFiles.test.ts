import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import { appFiles } from './appFiles';
import { startHost } from './hostForTests';

it('serves the app’s files in compressed form, index.html for all pages, and no files outside the folder', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'dist-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  mkdirSync(join(folder, 'app/build'), { recursive: true });
  writeFileSync(join(folder, 'secret.txt'), 'secret');
  writeFileSync(join(folder, 'app/index.html'), '<title>Quon</title>');
  writeFileSync(join(folder, 'app/build/main-1a2b.js'), 'start()'.repeat(1000));
  const host = await startHost({}, appFiles(join(folder, 'app')));
  const get = async (path: string, headers: HeadersInit = {}) => {
    const response = await fetch(`http://${host}${path}`, { headers });
    return { status: response.status, headers: response.headers, text: await response.text() };
  };

  const script = await get('/build/main-1a2b.js', { 'accept-encoding': 'gzip, br' });
  expect(script.text).toBe('start()'.repeat(1000));
  expect(script.headers.get('content-encoding')).toBe('br');
  expect(script.headers.get('content-type')).toContain('text/javascript');
  expect(script.headers.get('cache-control')).toContain('immutable');

  const page = await get('/convo_message_main?id=1');
  expect(page).toMatchObject({ status: 200, text: '<title>Quon</title>' });
  expect(page.headers.get('cache-control')).toBe('no-cache');
  expect(page.headers.get('cross-origin-opener-policy')).toBe('same-origin');
  expect((await get('/', { 'if-none-match': page.headers.get('etag')! })).status).toBe(304);

  expect((await get('/build/gone.js')).status).toBe(404);
  expect((await get('/%2e%2e/secret.txt')).status).toBe(404);
  expect((await get('/..%2fsecret.txt')).status).toBe(404);
  expect((await get('/%.js')).status).toBe(404);
});
