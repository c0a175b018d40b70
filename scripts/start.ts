import { demoAccounts } from '../backend/seed/demoAccounts';
import { readSettings } from '../host/settings';
import { startServers } from './servers';
import { buildApp } from './steps';

/** Builds the app and runs it with its back end on this machine. With --dev it follows every change of the code. */
export default async function start(options: string[]): Promise<void> {
  exitWithParent();
  // First, as they tell at once when their ports are taken.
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

/** npm hands signals on, but not when it is killed. */
function exitWithParent(): void {
  const parent = process.ppid;
  setInterval(() => process.ppid !== parent && process.exit(), 500);
}
