import { demoAccounts } from '../backend/seed/demoAccounts';
import { readSettings } from '../host/settings';
import { startServers } from './servers';
import { generateApi, run } from './steps';

/** Builds the app and runs it with its back end on this machine. With --dev it follows every change of the code. */
export default async function start(options: string[]): Promise<void> {
  generateApi();
  if (!options.includes('--dev')) run('vite', 'build', '--logLevel', 'warn');
  const servers = await startServers(process.env, options);
  const { port } = readSettings();
  const accounts = demoAccounts.map(({ phone, password }) => `phone ${phone}, password ${password}`);
  console.log(`
  The app           http://localhost:${port}
  A second phone    http://phone2.localhost:${port}
  Log in with       ${accounts.join('\n                    ')}

  Ctrl-C ends all.
`);
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.once(signal, () => process.exit());
  await servers.ended;
  process.exit(1);
}
