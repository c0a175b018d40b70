import { createHash } from 'node:crypto';
import { mkdirSync, realpathSync, rmSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/**
 * Locks the data folder until this process ends, because a second back end would overwrite the journal.
 *
 * The lock is a socket that this process listens on. If nobody answers at an existing socket, its process was
 * killed, and the next process can take over the lock.
 */
export async function lockFolder(folder: string): Promise<void> {
  const path = lockPath(folder);
  if (await listenAt(path)) return;
  if (!(await isInUse(path))) {
    rmSync(path, { force: true });
    if (await listenAt(path)) return;
  }
  throw new Error(`another back end is already using the data in "${folder}"`);
}

/**
 * The lock isn't in the data folder, because the folder's path may be too long for a socket, or its disk may
 * not support sockets.
 */
export function lockPath(folder: string): string {
  mkdirSync(folder, { recursive: true });
  const name = `quon-${createHash('sha256').update(realpathSync(folder)).digest('hex').slice(0, 16)}`;
  return process.platform === 'win32' ? `\\\\?\\pipe\\${name}` : join(tmpdir(), name);
}

/** Resolves to false if a socket already exists at this path. */
function listenAt(path: string): Promise<boolean> {
  const server = createServer((socket) => socket.destroy()).unref();
  return new Promise((resolve, reject) => {
    server.once('error', (error: NodeJS.ErrnoException) =>
      error.code === 'EADDRINUSE' ? resolve(false) : reject(error),
    );
    server.listen(path, () => resolve(true));
  });
}

function isInUse(path: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(path, () => {
      socket.destroy();
      resolve(true);
    });
    socket.once('error', () => resolve(false));
  });
}
