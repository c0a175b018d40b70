import { join, resolve } from 'node:path';
import { build } from 'vite';

/** Builds a page that contains only a part of the app. Set `pictures` if the page uses the app's pictures. */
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
