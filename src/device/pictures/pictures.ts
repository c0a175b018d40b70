import { WorkerPool } from '../workers';
import type { Bounds } from './compressToSize';
import type { tasks } from './pictureWorker';
import workerAddress from './pictureWorker?worker&url';

type Tasks = typeof tasks;

const MEGABYTE = 1_048_576;

/** Compresses a picture to a smaller JPEG. Like all functions here, it rejects if the picture can't be decoded. */
export const compressImageToSize = (file: Blob, megabytes: number, bounds?: Bounds) =>
  runTask('compress', { file, target: megabytes * MEGABYTE, bounds });

export const cropImage = (order: Parameters<Tasks['crop']>[0]) => runTask('crop', order);

export const inspectImage = (file: Blob) => runTask('inspect', file);

export const stampImage = (order: Parameters<Tasks['stamp']>[0]) => runTask('stamp', order);

/** Scales down a picture of more than 1 MB, so that it is drawn faster. A picture of 2 MB keeps half of its pixels. */
export async function lightenImage(file: Blob): Promise<Blob> {
  const isStill = /^image\/(jpeg|png|webp)/.test(file.type);
  if (!isStill || file.size <= MEGABYTE) return file;
  return runTask('lighten', { file, share: MEGABYTE / file.size });
}

/** At most two pictures at a time, because each takes up to 100 MB of memory. */
const workers = new WorkerPool(workerAddress, 2);

const runTask = <Task extends keyof Tasks>(task: Task, order: Parameters<Tasks[Task]>[0]) =>
  workers.run<Awaited<ReturnType<Tasks[Task]>>>({ task, order });
