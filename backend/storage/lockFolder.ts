import { createHash } from 'node:crypto';
import { mkdirSync, realpathSync, rmSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/**
 * Keeps a folder for this process until it ends: a second back end on the same data would replace the journal of the
 * first. The lock is a socket, as only a living process answers there; what a killed one left behind stops nobody.
 */
export async function lockFolder(folder: string): Promise<void> {
  const path = lockOf(folder);
  if (await listenAt(path)) return;
  if (!(await answers(path))) {
    rmSync(path, { force: true });
    if (await listenAt(path)) return;
  }
  throw new Error(`another one runs on the data in "${folder}"`);
}

/** Not in the folder itself: its path may be too long for a socket, or its disk take none. */
export function lockOf(folder: string): string {
  mkdirSync(folder, { recursive: true });
  const name = `quon-${createHash('sha256').update(realpathSync(folder)).digest('hex').slice(0, 16)}`;
  return process.platform === 'win32' ? `\\\\?\\pipe\\${name}` : join(tmpdir(), name);
}

/** False when there is such a socket already. */
function listenAt(path: string): Promise<boolean> {
  const server = createServer((guest) => guest.destroy()).unref();
  return new Promise((resolve, reject) => {
    server.once('error', (error: NodeJS.ErrnoException) =>
      error.code === 'EADDRINUSE' ? resolve(false) : reject(error),
    );
    server.listen(path, () => resolve(true));
  });
}

function answers(path: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(path, () => {
      socket.destroy();
      resolve(true);
    });
    socket.once('error', () => resolve(false));
  });
}
