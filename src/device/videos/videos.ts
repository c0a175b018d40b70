import { askWorker } from '../workers';
import conversionAddress from './conversionWorker?worker&url';
import type { News, tasks } from './videoWorker';
import videoAddress from './videoWorker?worker&url';

type Tasks = typeof tasks;

export interface VideoWork {
  /** How much of it is done, from 0 to 1. */
  onProgress?: (share: number) => void;
  /** Ends the work, and with it the promise. */
  signal?: AbortSignal;
}

const MEGABYTE = 1_048_576;

let last: Promise<unknown> = Promise.resolve();

/**
 * The video below a size, and without the place where it was taken. Fails, as the others here, when the phone can't
 * read it. One after the other: two at once would both take twice as long.
 */
export function compressVideoToSize(file: Blob, megabytes: number, work?: VideoWork): Promise<Blob> {
  const compressed = last.then(() => ask('compress', { file, target: megabytes * MEGABYTE }, work));
  last = compressed.catch(() => {});
  return compressed;
}

/** What lies between two times, in seconds, as it was recorded. */
export const trimVideo = (file: Blob, start: number, end: number) => ask('trim', { file, start, end });

/**
 * A video that the browser can't play, as one that it can; empty when nobody can read it. It takes about as long as the
 * video does.
 */
export const convertVideo = (file: Blob, signal?: AbortSignal): Promise<Blob> =>
  askWorker<Blob>(conversionAddress, file, { signal });

/** Pictures at these times, in seconds and ascending; each is given as soon as it is there. */
export const readVideoFrames = (
  order: { file: Blob; times: number[]; width: number },
  onFrame: (frame: Blob) => void,
  signal?: AbortSignal,
) => ask('frames', order, { signal }, onFrame);

function ask<Task extends keyof Tasks>(
  task: Task,
  order: Parameters<Tasks[Task]>[0],
  { onProgress, signal }: VideoWork = {},
  onFrame?: (frame: Blob) => void,
) {
  const onUpdate = (news: News) => {
    if ('share' in news) onProgress?.(news.share);
    else onFrame?.(news.frame);
  };
  return askWorker<Awaited<ReturnType<Tasks[Task]>>, News>(
    videoAddress,
    { task, order },
    { onUpdate, signal },
  );
}
