import { askWorker } from '../workers';
import type { Bounds } from './compressToSize';
import type { tasks } from './pictureWorker';

type Tasks = typeof tasks;

const MEGABYTE = 1_048_576;

/** The picture as a JPEG below a size. Fails, as the others here, when the picture can't be read. */
export const compressImageToSize = (file: Blob, megabytes: number, bounds?: Bounds) =>
  inTurn('compress', { file, target: megabytes * MEGABYTE, bounds });

export const cropImage = (order: Parameters<Tasks['crop']>[0]) => inTurn('crop', order);

export const inspectImage = (file: Blob) => inTurn('inspect', file);

export const stampImage = (order: Parameters<Tasks['stamp']>[0]) => inTurn('stamp', order);

/** A heavy picture as views draw it: of one that weighs twice a megabyte half the pixels stay. */
export async function lightenImage(file: Blob): Promise<Blob> {
  const isStill = /^image\/(jpeg|png|webp)/.test(file.type);
  if (!isStill || file.size <= MEGABYTE) return file;
  return inTurn('lighten', { file, share: MEGABYTE / file.size });
}

let last: Promise<unknown> = Promise.resolve();

/** One after the other: a large photograph takes a few hundred megabytes while it is worked on. */
function inTurn<Task extends keyof Tasks>(task: Task, order: Parameters<Tasks[Task]>[0]) {
  const work = last.then(() => {
    const worker = new Worker(new URL('./pictureWorker.ts', import.meta.url), { type: 'module' });
    return askWorker<Awaited<ReturnType<Tasks[Task]>>>(worker, { task, order });
  });
  last = work.catch(() => {});
  return work;
}
