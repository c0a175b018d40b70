import { spawn } from 'node:child_process';
import { once } from 'node:events';

interface Servers {
  /** Resolves when one of them has ended by itself. */
  ended: Promise<unknown>;
  stop(): void;
}

/** Starts the stand-in back end and the host as the environment sets them; resolves once both say that they listen. */
export async function startServers(
  environment: NodeJS.ProcessEnv,
  hostOptions: string[] = [],
): Promise<Servers> {
  const servers = [['backend/main.ts'], ['host/main.ts', ...hostOptions]].map((command) =>
    spawn(process.execPath, ['--import', 'tsx', ...command], {
      env: environment,
      stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
    }),
  );
  const stop = () => {
    for (const server of servers) server.kill();
  };
  process.once('exit', stop);
  const ended = Promise.race(servers.map((server) => once(server, 'exit')));
  const ready = Promise.all(servers.map((server) => once(server, 'message')));
  const isReady = await Promise.race([ready.then(() => true), ended.then(() => false)]);
  if (isReady) return { ended, stop };
  stop();
  throw new Error("A server didn't start; it says why above");
}
