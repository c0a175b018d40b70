import type { Plugin } from 'vite';

const PACKAGE = /mediabunny-aac-encoder\.mjs/;
const WORKER_TEXT = /return inlineWorker\((`(?:[^`\\]|\\[\s\S])*`)\);/;
const WORKER_URL = '/build/aacEncoderWorker-1.64.0.js';
/**
 * Loads the worker together with the encoder, because the phone
 * may be offline when the first recording starts.
 */
const PREFETCH = `fetch('${WORKER_URL}').then((file) => file.blob()).catch(() => {});`;

/**
 * The encoder for voice messages contains its worker as a string. The app's content security
 * policy only allows scripts from files, so this plugin writes the worker to a file.
 */
export function aacEncoderWorker(): Plugin {
  let script = '';
  return {
    name: 'aac-encoder-worker',
    transform(code, id) {
      if (!PACKAGE.test(id)) return undefined;
      const text = WORKER_TEXT.exec(code);
      if (!text)
        throw new Error('The AAC encoder no longer contains its worker where this plugin expects it');
      script = new Function(`return ${text[1]}`)();
      const encoder = code.replace(text[0], () => `return new Worker('${WORKER_URL}');`);
      return { code: `${encoder}\n${PREFETCH}`, map: null };
    },
    generateBundle() {
      if (script) this.emitFile({ type: 'asset', fileName: WORKER_URL.slice(1), source: script });
    },
    configureServer({ middlewares }) {
      middlewares.use(WORKER_URL, (_, response) => {
        response.setHeader('content-type', 'text/javascript');
        response.end(script);
      });
    },
  };
}
