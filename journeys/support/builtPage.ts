import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'vite';
import { afterAll, beforeAll } from 'vitest';
import { appFiles } from '../../host/appFiles';

/** Builds a page that shows one part of the app alone. Gives the handler that serves it, for `startHost`. */
export function builtPage(folder: string, page: string): ReturnType<typeof appFiles> {
  const built = mkdtempSync(join(tmpdir(), 'quon-page-'));
  beforeAll(() =>
    build({
      root: folder,
      configFile: 'vite.config.ts',
      logLevel: 'warn',
      publicDir: false,
      build: { outDir: built, rollupOptions: { input: join(folder, page) } },
    }),
  );
  afterAll(() => rmSync(built, { recursive: true }));
  return appFiles(built);
}
