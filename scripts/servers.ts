import { spawn } from 'node:child_process';
import { once } from 'node:events';

interface Servers {
  /** Resolves when one of the servers has exited unexpectedly. */
  ended: Promise<unknown>;
  stop(): void;
}

/**
 * Starts the simulated back end and the host with the given environment. Resolves when both accept
 * connections. They end together with this process, even if it is killed.
 */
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
  const ended = Promise.race(servers.map((server) => once(server, 'exit')));
  const ready = Promise.all(servers.map((server) => once(server, 'message')));
  const isReady = await Promise.race([ready.then(() => true), ended.then(() => false)]);
  if (!isReady) throw new Error(START_FAILED);
  return {
    ended,
    stop() {
      for (const server of servers) server.kill();
    },
  };
}

const START_FAILED = `A server didn't start: see the error above. If Quon is already running, a second one needs its own ports and data:

  QUON_PORT=8081 QUON_GATEWAY=127.0.0.1:9091 QUON_IM=127.0.0.1:5101 QUON_STORE=127.0.0.1:9001 QUON_DATA=data2 npm start
`;
