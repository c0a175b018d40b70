import wasmURL from '@ffmpeg/core/wasm?url';
// It has a licence of its own, and stays a file of its own: nothing of it becomes part of the app.
import coreUrl from '@ffmpeg/core?url';
import { doWork } from '../workers';

/* Turns a video that the browser can't play into one that it can. Slow: for a last resort. */

interface Core {
  FS: { writeFile(name: string, data: Uint8Array): void; readFile(name: string): Uint8Array<ArrayBuffer> };
  setLogger(logger: (line: { message: string }) => void): void;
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
  const log: string[] = [];
  core.setLogger(({ message }) => log.push(message));
  core.FS.writeFile('in', new Uint8Array(await file.arrayBuffer()));
  const failure = core.exec('-i', 'in', ...OPTIONS, 'out.webm');
  if (failure) throw new Error(`Not converted (${failure}): ${log.slice(-5).join('; ')}`);
  return new Blob([core.FS.readFile('out.webm')], { type: 'video/webm' });
});
