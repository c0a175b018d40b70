import { type ChildProcess, fork } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import type { Tile } from './drawTile';

/** The highest zoom level. */
export const deepest = 20;

export type TileQuestion = Tile & { id: number };

export type TileAnswer = { id: number } & ({ tile: Uint8Array } | { problem: string });

let painter: ChildProcess | undefined;
let lastId = 0;
const waiting = new Map<number, (answer: TileAnswer) => void>();

/**
 * Has a tile drawn by a process of its own, which starts with the first one: reading the world's coasts alone
 * would hold up everybody's calls for a while.
 */
export async function drawAside(tile: Tile): Promise<Uint8Array> {
  painter ??= startPainter();
  lastId += 1;
  const id = lastId;
  const answer = await new Promise<TileAnswer>((resolve) => {
    waiting.set(id, resolve);
    painter?.send({ id, ...tile });
  });
  if ('problem' in answer) throw new Error(answer.problem);
  return answer.tile;
}

function startPainter(): ChildProcess {
  const program = fileURLToPath(new URL('./painter.ts', import.meta.url));
  const started = fork(program, { execArgv: ['--import', 'tsx'], serialization: 'advanced' });
  started.on('message', (answer: TileAnswer) => {
    waiting.get(answer.id)?.(answer);
    waiting.delete(answer.id);
  });
  started.on('exit', () => {
    painter = undefined;
    for (const [id, tell] of waiting) tell({ id, problem: 'The tile painter has ended' });
    waiting.clear();
  });
  // Tiles are no reason to keep the back end running.
  started.unref();
  started.channel?.unref();
  return started;
}
