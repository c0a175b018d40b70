import { WorkerPool } from '../workers';
import type { Bounds } from './compressToSize';
import type { tasks } from './pictureWorker';
import workerUrl from './pictureWorker?worker&url';

type Tasks = typeof tasks;

const MEGABYTE = 1_048_576;

/**
 * Compresses a picture to a JPEG of at most `megabytes`, if possible. Rejects if the picture can't be
 * decoded.
 */
export const compressImageToSize = (file: Blob, megabytes: number, bounds?: Bounds) =>
  runTask('compress', { file, target: megabytes * MEGABYTE, bounds });

export const cropImage = (input: Parameters<Tasks['crop']>[0]) => runTask('crop', input);

export const inspectImage = (file: Blob) => runTask('inspect', file);

export const watermarkImage = (input: Parameters<Tasks['watermark']>[0]) => runTask('watermark', input);

/** Scales down pictures of more than 1 MB, so that browsers draw them faster. */
export async function shrinkLargeImage(file: Blob): Promise<Blob> {
  const isStill = /^image\/(jpeg|png|webp)/.test(file.type);
  if (!isStill || file.size <= MEGABYTE) return file;
  return runTask('shrink', { file, share: MEGABYTE / file.size });
}

/** Limits the memory use, because each worker needs up to 100 MB to process a picture. */
const MAX_WORKERS = 2;
const workers = new WorkerPool(workerUrl, MAX_WORKERS);

const runTask = <Task extends keyof Tasks>(task: Task, input: Parameters<Tasks[Task]>[0]) =>
  workers.run<Awaited<ReturnType<Tasks[Task]>>>({ task, input });
