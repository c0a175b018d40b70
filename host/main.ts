import { appFiles } from './appFiles';
import { createHost } from './createHost';
import { readSettings } from './settings';

try {
  const settings = readSettings();
  const serveApp = process.argv.includes('--dev') ? await sourceFiles() : appFiles('dist');
  createHost(settings, serveApp)
    .on('error', fail)
    .listen(settings.port, settings.address, () => process.send?.('ready'));
} catch (error) {
  fail(error);
}

/** The app straight from its code; open pages follow every change. */
async function sourceFiles() {
  const { createServer } = await import('vite');
  const vite = await createServer({ server: { middlewareMode: true } });
  return vite.middlewares;
}

function fail(error: unknown): never {
  console.error(`The host can't start: ${error instanceof Error ? error.message : error}`);
  process.exit(1);
}
