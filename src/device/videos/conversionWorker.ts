import wasmURL from '@ffmpeg/core/wasm?url';
// The converter has a different license than the app, so it must stay in a separate file.
import coreUrl from '@ffmpeg/core?url';
import { handleTasks } from '../workers';

// Converts a video that the browser can't play. This is slow, and only used as a last resort.

interface Core {
  FS: { writeFile(name: string, data: Uint8Array): void; readFile(name: string): Uint8Array<ArrayBuffer> };
  /** Returns 0 for success. */
  exec(...options: string[]): number;
}

/** The small size keeps the conversion fast. Every browser can play these formats. */
const OPTIONS = [
  ...['-vf', 'scale=368:-2'],
  ...['-c:v', 'libvpx', '-crf', '25', '-b:v', '600k', '-cpu-used', '5', '-deadline', 'realtime', '-r', '20'],
  ...['-c:a', 'libvorbis', '-b:a', '64k', '-ac', '2'],
];

handleTasks(async (file: Blob): Promise<Blob> => {
  const { default: load } = await import(/* @vite-ignore */ coreUrl);
  const core: Core = await load({ mainScriptUrlOrBlob: `#${btoa(JSON.stringify({ wasmURL }))}` });
  core.FS.writeFile('in', new Uint8Array(await file.arrayBuffer()));
  if (core.exec('-i', 'in', ...OPTIONS, 'out.webm') !== 0) return new Blob();
  return new Blob([core.FS.readFile('out.webm')], { type: 'video/webm' });
});
