/*
 * Builds a benchmark page into a temporary folder and serves it through the app's own host code,
 * with settings read from the given environment variables.
 */
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { appFiles } from '../../host/appFiles';
import { createHost } from '../../host/createHost';
import { readSettings } from '../../host/settings';
import { buildPage } from '../../scripts/buildPage';

/** Builds one of the pages in this folder, and serves it on a free port. Returns its URL. */
export async function servePage(
  page: string,
  environment: NodeJS.ProcessEnv = {},
  options?: { pictures?: boolean },
): Promise<string> {
  const built = mkdtempSync(join(tmpdir(), 'quon-page-'));
  // Exit handlers can't wait for asynchronous work, hence the synchronous removal.
  process.once('exit', () => rmSync(built, { recursive: true }));
  await buildPage(import.meta.dirname, page, built, options);
  // Port 0 lets the system choose a free port. The number is known only once the server listens,
  // so the URL is put together after that event.
  const host = createHost(readSettings(environment), appFiles(built)).listen(0, '127.0.0.1');
  await once(host, 'listening');
  return `http://localhost:${(host.address() as AddressInfo).port}/${page}`;
}
