import { readdirSync, readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { aacEncoderWorker } from './scripts/aacEncoderWorker.ts';
import { nameChunks } from './scripts/chunks.ts';
import { fetchedImports } from './scripts/fetchedImports.ts';
import { removeFacadeChunks } from './scripts/removeFacadeChunks.ts';

/** Without notes on how long each part of the build took. */
const quiet = { bundlerTimings: false };

/** Guides are large, and nobody sees them twice. */
const icons = ['images', 'svgs']
  .flatMap((folder) => readdirSync(`assets/${folder}`).map((name) => `assets/${folder}/${name}`))
  .filter((name) => name.endsWith('.svg') && !name.includes('/guid_'));

export default defineConfig({
  plugins: [react(), aacEncoderWorker(), fetchedImports(), removeFacadeChunks()],
  publicDir: 'assets',
  define: {
    ICONS: JSON.stringify(Object.fromEntries(icons.map((name) => [name, readFileSync(name, 'utf8')]))),
  },
  resolve: { alias: { '@': fileURLToPath(new URL('./src', import.meta.url)) } },
  // Files under build/ carry a hash in their name: the host lets browsers keep them for ever.
  build: {
    assetsDir: 'build',
    target: 'chrome120',
    // Safari still needs the prefix of user-select.
    cssTarget: ['chrome120', 'safari18'],
    chunkSizeWarningLimit: 1000,
    rolldownOptions: {
      checks: quiet,
      output: {
        codeSplitting: {
          // Whatever a module imports has a name, too.
          groups: [{ debugName: 'chunks', name: nameChunks(), includeDependenciesRecursively: false }],
        },
      },
    },
  },
  worker: { format: 'es', rolldownOptions: { checks: quiet } },
  optimizeDeps: { exclude: ['@sqlite.org/sqlite-wasm', '@vladmandic/human', '@mediabunny/aac-encoder'] },
});
