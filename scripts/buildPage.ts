import { join, resolve } from 'node:path';
import { build } from 'vite';

/**
 * Builds a page that shows only a part of the app. The app's
 * pictures are included only if the page needs them.
 */
export async function buildPage(
  folder: string,
  page: string,
  outDir: string,
  { pictures = false } = {},
): Promise<void> {
  await build({
    root: folder,
    configFile: 'vite.config.ts',
    logLevel: 'error',
    publicDir: pictures && resolve('assets'),
    build: { outDir, emptyOutDir: true, rollupOptions: { input: join(folder, page) } },
  });
}
