import { createHash } from 'node:crypto';
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Stores } from '../stores';
import { seedBucket } from './media';

const seedFolder = fileURLToPath(new URL('../seed', import.meta.url));

/** Where an object's bytes lie. */
export const fileOf = ({ dataFolder }: Pick<Stores, 'dataFolder'>, path: string): string =>
  path.startsWith(`${seedBucket}/`)
    ? join(seedFolder, path.slice(seedBucket.length + 1))
    : join(dataFolder, 'objects', path);

/** The folder of a picture's smaller and blurred renditions. */
export const renditionsOf = ({ dataFolder }: Pick<Stores, 'dataFolder'>, path: string): string =>
  join(dataFolder, 'renditions', createHash('sha1').update(path).digest('hex'));

/** Takes an object away for good: no address opens it any more, however it was signed. */
export function removeObject(backend: Pick<Stores, 'dataFolder' | 'media'>, path: string): void {
  backend.media.objects.delete(path);
  rmSync(fileOf(backend, path), { force: true });
  rmSync(renditionsOf(backend, path), { recursive: true, force: true });
}

/** All that somebody has ever uploaded, the photos in other people's chats included. Places keep theirs: they are everybody's. */
export function removeUploads(backend: Pick<Stores, 'dataFolder' | 'media' | 'clubs'>, userId: number): void {
  const kept = backend.clubs.pictures();
  for (const [path, { owner }] of [...backend.media.objects.entries()]) {
    if (owner === userId && !kept.has(path)) removeObject(backend, path);
  }
}
