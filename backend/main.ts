/*
 * Starts the back end in a fixed order: settings, folder lock, backend, seed data, the three
 * servers, and then the jobs and simulated activity.
 */
import { Backend } from './backend';
import { startGateway } from './gateway/gateway';
import { startImServer } from './im/server';
import { startJobs } from './jobs';
import { seed } from './seed';
import { simulateActivity } from './seed/simulateActivity';
import { populateNearby } from './seed/travellers';
import { formatAddress, readSettings } from './settings';
import { lockFolder } from './storage/lockFolder';
import { prepareTiles } from './tiles';
import { startWebServer } from './web/webServer';

async function main(): Promise<void> {
  const settings = readSettings();
  // Must come before the Backend is created on the same folder: if locking fails, main rejects and
  // the data stays untouched.
  await lockFolder(settings.dataFolder);
  const backend = new Backend(settings.dataFolder);
  await seed(backend);
  await Promise.all([
    startGateway(backend, settings.gateway, populateNearby(backend)),
    startImServer(backend, settings.im),
    startWebServer(backend, settings.store),
  ]);
  startJobs(backend);
  simulateActivity(backend);
  backend.messenger.bots.isOn = true;
  const { gateway, im, store } = settings;
  console.log(
    `Back end: gateway ${formatAddress(gateway)}, IM ${formatAddress(im)}, store ${formatAddress(store)}`,
  );
  // Tells the parent process, if there is one, that the servers accept connections.
  process.send?.('ready');
  // Comes after the ready message, so a parent process doesn't wait for the tiles. A rejection
  // here still reaches the handler below and ends the process, including the running servers.
  await prepareTiles();
}

// Exits together with the parent process, even if the parent is killed.
process.once('disconnect', () => process.exit());

main().catch((error: Error) => {
  console.error(`The back end can't start: ${error.message}`);
  process.exit(1);
});
