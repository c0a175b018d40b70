import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll } from 'vitest';
import { appFiles } from '../../host/appFiles';
import { buildPage } from '../../scripts/buildPage';

/**
 * Builds a page with only one part of the app before the file's tests start. Returns the request handler that
 * serves the page, for `startHost`.
 */
export function buildTestPage(
  folder: string,
  page: string,
  options?: { pictures?: boolean },
): ReturnType<typeof appFiles> {
  const output = mkdtempSync(join(tmpdir(), 'quon-page-'));
  beforeAll(() => buildPage(folder, page, output, options));
  afterAll(() => rmSync(output, { recursive: true }));
  return appFiles(output);
}
