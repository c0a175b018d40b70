import { createHash } from 'node:crypto';
import type { Plugin } from 'vite';

const PACKAGE = /mediabunny-aac-encoder\.mjs/;
const WORKER_TEXT = /return inlineWorker\((`(?:[^`\\]|\\[\s\S])*`)\);/;

/**
 * The encoder for voice messages contains its worker as a string. The app's content security
 * policy only allows scripts from files, so this plugin writes the worker to a file.
 */
export function aacEncoderWorker(): Plugin {
  let worker = { script: '', url: '' };
  return {
    name: 'aac-encoder-worker',
    transform(code, id) {
      if (!PACKAGE.test(id)) return undefined;
      const text = WORKER_TEXT.exec(code);
      if (!text)
        throw new Error('The AAC encoder no longer contains its worker where this plugin expects it');
      const script: string = new Function(`return ${text[1]}`)();
      worker = { script, url: urlFor(script) };
      const encoder = code.replace(text[0], () => `return new Worker('${worker.url}');`);
      // Load the worker together with the encoder, because the phone may be offline when the first recording
      // starts.
      const prefetch = `fetch('${worker.url}').then((file) => file.blob()).catch(() => {});`;
      return { code: `${encoder}\n${prefetch}`, map: null };
    },
    generateBundle() {
      const { script, url } = worker;
      if (script) this.emitFile({ type: 'asset', fileName: url.slice(1), source: script });
    },
    configureServer({ middlewares }) {
      middlewares.use((request, response, next) => {
        if (request.url !== worker.url) return next();
        response.setHeader('content-type', 'text/javascript');
        response.end(worker.script);
      });
    },
  };
}

/** The hash changes with the script, because browsers cache the files in build/ forever. */
function urlFor(script: string): string {
  const hash = createHash('sha256').update(script).digest('hex').slice(0, 8);
  return `/build/aacEncoderWorker-${hash}.js`;
}
