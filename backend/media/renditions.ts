import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { mkdir, rename } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import sharp from 'sharp';
import type { Backend } from '../backend';
import { HttpError } from '../web/http';
import { fileOf, renditionsOf } from './files';

const MAX_WIDTH = 4000;

/**
 * Returns the path of a file, or of a smaller or blurred version, which is created on first use. `version` is
 * "blur", "image/resize,w_WIDTH", or empty for the original.
 */
export async function findVersion(backend: Backend, path: string, version: string): Promise<string> {
  const original = fileOf(backend, path);
  if (!version || !existsSync(original)) return original;
  const width = Math.min(Number(version.match(/^image\/resize,w_(\d+)$/)?.[1] ?? 0), MAX_WIDTH);
  // The original isn't sent instead, because it may be too large for the phone.
  if (!width && version !== 'blur')
    throw new HttpError(400, 'Pictures can only be resized to a smaller width');
  const rendition = join(renditionsOf(backend, path), `${width || version}.jpg`);
  if (!existsSync(rendition)) await createRendition(original, rendition, width);
  return rendition;
}

/** Creates a version with this width, or a blurred one if the width is 0. */
async function createRendition(original: string, rendition: string, width: number): Promise<void> {
  const picture = sharp(original).rotate();
  // SVG files are rejected, because they could include files of other users from the same folder.
  const { format } = await picture.metadata().catch(() => ({ format: undefined }));
  if (!format || format === 'svg') throw new HttpError(415, 'This type of file can’t be resized');
  if (width) picture.resize({ width, withoutEnlargement: true });
  else picture.resize({ width: 120 }).blur(9);
  const unfinished = `${rendition}.${randomUUID()}`;
  await mkdir(dirname(rendition), { recursive: true });
  await picture.jpeg({ quality: 82 }).toFile(unfinished);
  await rename(unfinished, rendition);
}
