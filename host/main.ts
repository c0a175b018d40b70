import { appFiles } from './appFiles';
import { developmentPolicy } from './contentPolicy';
import { createHost } from './createHost';
import { readSettings } from './settings';

// Exits together with the parent process, even if the parent is killed.
process.once('disconnect', () => process.exit());

try {
  const settings = readSettings();
  const host = process.argv.includes('--dev')
    ? createHost(settings, await serveSources(settings.port + 10_000), developmentPolicy)
    : createHost(settings, appFiles('dist'));
  host.on('error', fail).listen(settings.port, settings.address, () => process.send?.('ready'));
} catch (error) {
  fail(error);
}

/** Serves the app from its source code. Open pages receive code changes over a WebSocket on this port. */
async function serveSources(port: number) {
  const { createServer } = await import('vite');
  const vite = await createServer({ clearScreen: false, server: { middlewareMode: true, hmr: { port } } });
  return vite.middlewares;
}

function fail(error: unknown): never {
  console.error(`The host can't start: ${error instanceof Error ? error.message : error}`);
  process.exit(1);
}
