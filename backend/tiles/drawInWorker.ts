import { type ChildProcess, fork } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import type { Tile } from './tile';

export type TileRequest = Tile & { id: number };

export type TileResponse = { id: number } & ({ tile: Uint8Array } | { error: string });

let worker: ChildProcess | undefined;
let lastId = 0;
const waiting = new Map<number, (response: TileResponse) => void>();

/**
 * Draws a tile in a separate process, which starts with the first tile. Loading the world's coastlines alone
 * would block the back end for a while.
 */
export async function drawInWorker(tile: Tile): Promise<Uint8Array> {
  worker ??= startWorker();
  lastId += 1;
  const id = lastId;
  const response = await new Promise<TileResponse>((resolve) => {
    waiting.set(id, resolve);
    worker?.send({ id, ...tile });
  });
  if ('error' in response) throw new Error(response.error);
  return response.tile;
}

function startWorker(): ChildProcess {
  const program = fileURLToPath(new URL('./tileWorker.ts', import.meta.url));
  const child = fork(program, { execArgv: ['--import', 'tsx'], serialization: 'advanced' });
  child.on('message', (response: TileResponse) => {
    waiting.get(response.id)?.(response);
    waiting.delete(response.id);
  });
  const onEnd = () => {
    if (worker !== child) return;
    worker = undefined;
    for (const [id, respond] of waiting) respond({ id, error: 'The process that draws tiles has ended' });
    waiting.clear();
  };
  child.on('exit', onEnd);
  // A request that is sent while the process ends causes an error before the exit is reported.
  child.on('error', onEnd);
  // Lets the back end exit even if the child process is still running.
  child.unref();
  child.channel?.unref();
  return child;
}
