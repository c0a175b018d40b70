import { demoAccounts } from '../backend/seed/demoAccounts';
import { readSettings } from '../host/settings';
import { startServers } from './servers';
import { buildApp } from './steps';

/**
 * Builds the app and starts it with its back end on this machine.
 * With --dev, open pages are updated when the code changes.
 */
export default async function start(options: string[]): Promise<void> {
  exitWithParent();
  // The servers start first, because they fail immediately if their ports are in use.
  const servers = await startServers(process.env, options);
  if (!options.includes('--dev')) buildApp();
  const { port } = readSettings();
  const accounts = demoAccounts.map(({ phone, password }) => `phone ${phone}, password ${password}`);
  console.log(`
  The app           http://localhost:${port}
  A second phone    http://phone2.localhost:${port}
  Log in with       ${accounts.join('\n                    ')}

  Ctrl-C ends all.
`);
  await servers.ended;
  process.exit(1);
}

/** Ends this process when npm is killed, because npm can't forward that signal. */
function exitWithParent(): void {
  const parent = process.ppid;
  setInterval(() => process.ppid !== parent && process.exit(), 500);
}
