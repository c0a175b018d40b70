import { WorkerPool } from '../workers';
import type { Bounds } from './compressToSize';
import type { tasks } from './pictureWorker';
import workerAddress from './pictureWorker?worker&url';

type Tasks = typeof tasks;

const MEGABYTE = 1_048_576;

/** The picture as a JPEG below a size. Fails, as the others here, when the picture can't be read. */
export const compressImageToSize = (file: Blob, megabytes: number, bounds?: Bounds) =>
  ask('compress', { file, target: megabytes * MEGABYTE, bounds });

export const cropImage = (order: Parameters<Tasks['crop']>[0]) => ask('crop', order);

export const inspectImage = (file: Blob) => ask('inspect', file);

export const stampImage = (order: Parameters<Tasks['stamp']>[0]) => ask('stamp', order);

/** A heavy picture as views draw it: of one that weighs twice a megabyte half the pixels stay. */
export async function lightenImage(file: Blob): Promise<Blob> {
  const isStill = /^image\/(jpeg|png|webp)/.test(file.type);
  if (!isStill || file.size <= MEGABYTE) return file;
  return ask('lighten', { file, share: MEGABYTE / file.size });
}

/** Two photographs at once: each takes up to a hundred megabytes while it is worked on. */
const workers = new WorkerPool(workerAddress, 2);

const ask = <Task extends keyof Tasks>(task: Task, order: Parameters<Tasks[Task]>[0]) =>
  workers.ask<Awaited<ReturnType<Tasks[Task]>>>({ task, order });
