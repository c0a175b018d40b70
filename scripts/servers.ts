import { type ChildProcess, spawn } from 'node:child_process';
import { connect } from 'node:net';
import { setTimeout as sleep } from 'node:timers/promises';
import { readSettings, type Upstream } from '../host/settings';

const START_LIMIT_MS = 60_000;

export interface Servers {
  /** Resolves when one of them has ended by itself. */
  ended: Promise<void>;
  stop(): void;
}

/** Starts the stand-in back end and the host as the environment sets them, and waits until all of them answer. */
export async function startServers(
  environment: NodeJS.ProcessEnv,
  hostOptions: string[] = [],
): Promise<Servers> {
  const { address, port, gateway, im, store } = readSettings(environment);
  const app = { host: address, port, tls: false };
  const servers = [start(environment, 'backend/main.ts'), start(environment, 'host/main.ts', ...hostOptions)];
  const stop = () => {
    for (const server of servers) server.kill();
  };
  process.once('exit', stop);
  const ended = Promise.race(
    servers.map((server) => new Promise<void>((resolve) => server.once('exit', () => resolve()))),
  );
  const upstreams = [app, gateway, im, ...(store ? [store] : [])];
  const waiting = new AbortController();
  const state = await Promise.race([
    Promise.all(upstreams.map((upstream) => answers(upstream, waiting.signal))).then(() => 'ready'),
    ended.then(() => 'ended'),
    sleep(START_LIMIT_MS, 'late', { ref: false }),
  ]);
  if (state === 'ready') return { ended, stop };
  waiting.abort();
  stop();
  throw new Error(
    state === 'late' ? 'The servers took too long to start' : "A server didn't start; it says why above",
  );
}

function start(environment: NodeJS.ProcessEnv, ...command: string[]): ChildProcess {
  return spawn(process.execPath, ['--import', 'tsx', ...command], { env: environment, stdio: 'inherit' });
}

async function answers({ host, port }: Upstream, waiting: AbortSignal): Promise<void> {
  const isOpen = () =>
    new Promise<boolean>((resolve) => {
      const socket = connect(port, host, () => resolve(true)).on('error', () => resolve(false));
      socket.once('connect', () => socket.end());
    });
  while (!waiting.aborted && !(await isOpen())) await sleep(50);
}
