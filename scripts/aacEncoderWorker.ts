import type { Plugin } from 'vite';

const PACKAGE = /mediabunny-aac-encoder\.mjs/;
const WORKER_TEXT = /return inlineWorker\((`(?:[^`\\]|\\[\s\S])*`)\);/;
const ADDRESS = '/build/aacEncoderWorker-1.64.0.js';
/** It comes along with the encoder, which needs it at the first sound: by then the network may be gone. */
const PREFETCH = `fetch('${ADDRESS}').then((file) => file.blob()).catch(() => {});`;

/** The encoder of voice messages brings its worker as a text. The app runs only files of its own: it becomes one. */
export function aacEncoderWorker(): Plugin {
  let script = '';
  return {
    name: 'aac-encoder-worker',
    transform(code, id) {
      if (!PACKAGE.test(id)) return undefined;
      const text = WORKER_TEXT.exec(code);
      if (!text) throw new Error('The AAC encoder keeps its worker elsewhere now');
      script = new Function(`return ${text[1]}`)();
      const encoder = code.replace(text[0], () => `return new Worker('${ADDRESS}');`);
      return { code: `${encoder}\n${PREFETCH}`, map: null };
    },
    generateBundle() {
      if (script) this.emitFile({ type: 'asset', fileName: ADDRESS.slice(1), source: script });
    },
    configureServer({ middlewares }) {
      middlewares.use(ADDRESS, (_, response) => {
        response.setHeader('content-type', 'text/javascript');
        response.end(script);
      });
    },
  };
}
