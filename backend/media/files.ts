import { createHash } from 'node:crypto';
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Stores } from '../stores';
import { seedBucket } from './media';

const seedFolder = fileURLToPath(new URL('../seed', import.meta.url));

/** Path of the file with an object's data. */
export const fileOf = ({ dataFolder }: Pick<Stores, 'dataFolder'>, path: string): string =>
  path.startsWith(`${seedBucket}/`)
    ? join(seedFolder, path.slice(seedBucket.length + 1))
    : join(dataFolder, 'objects', path);

/** The folder for smaller and blurred versions of a picture. */
export const renditionsOf = ({ dataFolder }: Pick<Stores, 'dataFolder'>, path: string): string =>
  join(dataFolder, 'renditions', createHash('sha1').update(path).digest('hex'));

/** Deletes an object and its files. Signed URLs of the object stop working. */
export function removeObject(backend: Pick<Stores, 'dataFolder' | 'media'>, path: string): void {
  backend.media.objects.delete(path);
  rmSync(fileOf(backend, path), { force: true });
  rmSync(renditionsOf(backend, path), { recursive: true, force: true });
}

/** Deletes all files that a user has uploaded, even those in chats. Only pictures of places stay. */
export function removeUploads(
  backend: Pick<Stores, 'dataFolder' | 'media' | 'places'>,
  userId: number,
): void {
  const placePictures = backend.places.pictures();
  for (const [path, { owner }] of [...backend.media.objects.entries()]) {
    if (owner === userId && !placePictures.has(path)) removeObject(backend, path);
  }
}
