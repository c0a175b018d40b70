import { appFiles } from './appFiles';
import { createHost } from './createHost';
import { readSettings } from './settings';

try {
  const settings = readSettings();
  createHost(settings, appFiles('dist'))
    .on('error', fail)
    .listen(settings.port, settings.address, () =>
      console.log(`The app is at http://localhost:${settings.port}`),
    );
} catch (error) {
  fail(error);
}

function fail(error: unknown): never {
  console.error(`The host can't start: ${error instanceof Error ? error.message : error}`);
  process.exit(1);
}
