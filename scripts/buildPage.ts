import { join } from 'node:path';
import { build } from 'vite';

/** Builds a page that shows one part of the app alone, for tests and measurements. */
export async function buildPage(folder: string, page: string, outDir: string): Promise<void> {
  await build({
    root: folder,
    configFile: 'vite.config.ts',
    logLevel: 'error',
    publicDir: false,
    build: { outDir, emptyOutDir: true, rollupOptions: { input: join(folder, page) } },
  });
}
