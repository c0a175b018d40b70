import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { mkdir, rename } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import sharp from 'sharp';
import type { Backend } from '../backend';
import { HttpError } from '../web/http';
import { fileOf, renditionsOf } from './files';

const MAX_WIDTH = 4000;

/** A picture as it was uploaded, blurred, or scaled down to a width in pixels. */
export type Version = 'original' | 'blurred' | { width: number };

/** Parses the `x-oss-process` parameter of a URL, which asks the object store to scale a picture down. */
export function readScaling(instruction: string | null): Version {
  if (!instruction) return 'original';
  const width = Number(instruction.match(/^image\/resize,w_(\d+)$/)?.[1] ?? 0);
  // Don't return the original instead, because it may be too large for the phone.
  if (width === 0) throw new HttpError(400, 'Pictures can only be resized to a smaller width');
  return { width: Math.min(width, MAX_WIDTH) };
}

/** Returns the path of this version of a file. Creates the version if it doesn't exist yet. */
export async function findVersion(backend: Backend, path: string, version: Version): Promise<string> {
  const original = fileOf(backend, path);
  if (version === 'original' || !existsSync(original)) return original;
  const name = version === 'blurred' ? 'blur' : version.width;
  const rendition = join(renditionsOf(backend, path), `${name}.jpg`);
  if (!existsSync(rendition)) await createRendition(original, rendition, version);
  return rendition;
}

async function createRendition(
  original: string,
  rendition: string,
  version: 'blurred' | { width: number },
): Promise<void> {
  const picture = sharp(original).rotate();
  // SVG files are rejected, because they could include files of other users from the same folder.
  const { format } = await picture.metadata().catch(() => ({ format: undefined }));
  if (!format || format === 'svg') throw new HttpError(415, 'This type of file can’t be resized');
  if (version === 'blurred') picture.resize({ width: 120 }).blur(9);
  else picture.resize({ width: version.width, withoutEnlargement: true });
  const unfinished = `${rendition}.${randomUUID()}`;
  await mkdir(dirname(rendition), { recursive: true });
  await picture.jpeg({ quality: 82 }).toFile(unfinished);
  await rename(unfinished, rendition);
}
