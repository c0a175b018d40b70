import wasmURL from '@ffmpeg/core/wasm?url';
// It has a licence of its own, and stays a file of its own: nothing of it becomes part of the app.
import coreUrl from '@ffmpeg/core?url';
import { doWork } from '../workers';

/* Turns a video that the browser can't play into one that it can. Slow: for a last resort. */

interface Core {
  FS: { writeFile(name: string, data: Uint8Array): void; readFile(name: string): Uint8Array<ArrayBuffer> };
  /** Answers with 0 when all went well. */
  exec(...options: string[]): number;
}

/** Small and soon done, in the two formats that every browser plays. */
const OPTIONS = [
  ...['-vf', 'scale=368:-2'],
  ...['-c:v', 'libvpx', '-crf', '25', '-b:v', '600k', '-cpu-used', '5', '-deadline', 'realtime', '-r', '20'],
  ...['-c:a', 'libvorbis', '-b:a', '64k', '-ac', '2'],
];

doWork(async (file: Blob): Promise<Blob> => {
  const { default: load } = await import(/* @vite-ignore */ coreUrl);
  const core: Core = await load({ mainScriptUrlOrBlob: `#${btoa(JSON.stringify({ wasmURL }))}` });
  core.FS.writeFile('in', new Uint8Array(await file.arrayBuffer()));
  if (core.exec('-i', 'in', ...OPTIONS, 'out.webm') !== 0) return new Blob();
  return new Blob([core.FS.readFile('out.webm')], { type: 'video/webm' });
});
