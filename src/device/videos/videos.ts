import { runInWorker } from '../workers';
import conversionWorkerUrl from './conversionWorker?worker&url';
import type { tasks, VideoUpdate } from './videoWorker';
import videoWorkerUrl from './videoWorker?worker&url';

type Tasks = typeof tasks;

export interface VideoWork {
  /** Called with the progress, from 0 to 1. */
  onProgress?: (progress: number) => void;
  /** Cancels the work. The promise then rejects. */
  signal?: AbortSignal;
}

/** A part of a video, in seconds from its start. */
export interface VideoPart {
  start: number;
  end: number;
}

const MEGABYTE = 1_048_576;

/** Browsers without WebCodecs can play videos, but can't compress them for sending. */
export const canCompressVideos = (): boolean => 'VideoEncoder' in globalThis;

let lastCompression: Promise<unknown> = Promise.resolve();

/**
 * Compresses a video and removes its metadata, which can contain the location. Compresses only one video at a
 * time, because two at once wouldn't be faster. Rejects if the phone can't decode the video.
 */
export function compressVideoToSize(file: Blob, megabytes: number, work?: VideoWork): Promise<Blob> {
  const compressed = lastCompression.then(() =>
    runTask('compress', { file, target: megabytes * MEGABYTE }, work),
  );
  lastCompression = compressed.catch(() => {});
  return compressed;
}

/** Keeps only the part between `start` and `end`, in seconds, without re-encoding the video. */
export const trimVideo = (file: Blob, start: number, end: number, signal?: AbortSignal) =>
  runTask('trim', { file, start, end }, { signal });

/**
 * Converts a video to a format that the browser can play. The conversion takes about as long as playing the
 * video. Resolves to an empty file if the video's format is unknown.
 */
export const convertVideo = (file: Blob): Promise<Blob> => runInWorker<Blob>(conversionWorkerUrl, file);

/** Decodes the frames at `times`, which are in seconds and ascending. Calls `onFrame` with each frame. */
export const readVideoFrames = (
  input: { file: Blob; times: number[]; width: number },
  onFrame: (frame: Blob) => void,
  signal?: AbortSignal,
) => runTask('frames', input, { signal }, onFrame);

function runTask<Task extends keyof Tasks>(
  task: Task,
  input: Parameters<Tasks[Task]>[0],
  { onProgress, signal }: VideoWork = {},
  onFrame?: (frame: Blob) => void,
) {
  const onUpdate = (update: VideoUpdate) => {
    if ('progress' in update) onProgress?.(update.progress);
    else onFrame?.(update.frame);
  };
  return runInWorker<Awaited<ReturnType<Tasks[Task]>>, VideoUpdate>(
    videoWorkerUrl,
    { task, input },
    { onUpdate, signal },
  );
}
