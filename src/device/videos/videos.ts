import { runInWorker } from '../workers';
import conversionAddress from './conversionWorker?worker&url';
import type { tasks, VideoUpdate } from './videoWorker';
import videoAddress from './videoWorker?worker&url';

type Tasks = typeof tasks;

export interface VideoWork {
  /** Called with the progress, from 0 to 1. */
  onProgress?: (share: number) => void;
  /** Cancels the work. The promise then rejects. */
  signal?: AbortSignal;
}

const MEGABYTE = 1_048_576;

/** False in browsers without WebCodecs. They can play videos, but not prepare them for sending. */
export const canCompressVideos = (): boolean => 'VideoEncoder' in globalThis;

let last: Promise<unknown> = Promise.resolve();

/**
 * Compresses a video, and removes the place where it was recorded. Like all functions here, it rejects if the phone
 * can't decode the video. Videos are compressed one after the other, because two at once would both take twice as long.
 */
export function compressVideoToSize(file: Blob, megabytes: number, work?: VideoWork): Promise<Blob> {
  const compressed = last.then(() => runTask('compress', { file, target: megabytes * MEGABYTE }, work));
  last = compressed.catch(() => {});
  return compressed;
}

/** Returns the part between two times, in seconds, without re-encoding it. */
export const trimVideo = (file: Blob, start: number, end: number) => runTask('trim', { file, start, end });

/**
 * Converts a video that the browser can't play. Takes about as long as the video itself. Resolves to an empty file if
 * the format is unknown.
 */
export const convertVideo = (file: Blob, signal?: AbortSignal): Promise<Blob> =>
  runInWorker<Blob>(conversionAddress, file, { signal });

/** Passes the frames at these times to `onFrame`, each as soon as it is decoded. Times are in seconds and ascending. */
export const readVideoFrames = (
  order: { file: Blob; times: number[]; width: number },
  onFrame: (frame: Blob) => void,
  signal?: AbortSignal,
) => runTask('frames', order, { signal }, onFrame);

function runTask<Task extends keyof Tasks>(
  task: Task,
  order: Parameters<Tasks[Task]>[0],
  { onProgress, signal }: VideoWork = {},
  onFrame?: (frame: Blob) => void,
) {
  const onUpdate = (update: VideoUpdate) => {
    if ('share' in update) onProgress?.(update.share);
    else onFrame?.(update.frame);
  };
  return runInWorker<Awaited<ReturnType<Tasks[Task]>>, VideoUpdate>(
    videoAddress,
    { task, order },
    { onUpdate, signal },
  );
}
