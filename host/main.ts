import { appFiles } from './appFiles';
import { developmentPolicy } from './contentPolicy';
import { createHost } from './createHost';
import { readSettings } from './settings';

// Whoever started it may be killed without a word.
process.once('disconnect', () => process.exit());

try {
  const settings = readSettings();
  const host = process.argv.includes('--dev')
    ? createHost(settings, await sourceFiles(settings.port + 10_000), developmentPolicy)
    : createHost(settings, appFiles('dist'));
  host.on('error', fail).listen(settings.port, settings.address, () => process.send?.('ready'));
} catch (error) {
  fail(error);
}

/** The app straight from its code; open pages hear of every change over a port of their own. */
async function sourceFiles(port: number) {
  const { createServer } = await import('vite');
  const vite = await createServer({ clearScreen: false, server: { middlewareMode: true, hmr: { port } } });
  return vite.middlewares;
}

function fail(error: unknown): never {
  console.error(`The host can't start: ${error instanceof Error ? error.message : error}`);
  process.exit(1);
}
