import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll } from 'vitest';
import { appFiles } from '../../host/appFiles';
import { buildPage } from '../../scripts/buildPage';

/** Builds a page that shows one part of the app alone. Gives the handler that serves it, for `startHost`. */
export function builtPage(
  folder: string,
  page: string,
  options?: { pictures?: boolean },
): ReturnType<typeof appFiles> {
  const built = mkdtempSync(join(tmpdir(), 'quon-page-'));
  beforeAll(() => buildPage(folder, page, built, options));
  afterAll(() => rmSync(built, { recursive: true }));
  return appFiles(built);
}
