import { readdirSync, readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { aacEncoderWorker } from './scripts/aacEncoderWorker.ts';
import { nameChunks } from './scripts/chunks.ts';
import { fetchedImports } from './scripts/fetchedImports.ts';
import { removeFacadeChunks } from './scripts/removeFacadeChunks.ts';

/** Hides how long each part of the build took. */
const quiet = { bundlerTimings: false };

/** The icons that are built into the app's code. Guides are left out, because they are large and shown only once. */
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
  // Files in build/ have a hash in their name, so browsers can cache them forever.
  build: {
    assetsDir: 'build',
    target: 'chrome120',
    // Safari still needs a prefix for `user-select`.
    cssTarget: ['chrome120', 'safari18'],
    chunkSizeWarningLimit: 1000,
    rolldownOptions: {
      checks: quiet,
      output: {
        codeSplitting: {
          // `nameChunks` also places the modules that others import.
          groups: [{ debugName: 'chunks', name: nameChunks(), includeDependenciesRecursively: false }],
        },
      },
    },
  },
  worker: { format: 'es', rolldownOptions: { checks: quiet } },
  optimizeDeps: { exclude: ['@sqlite.org/sqlite-wasm', '@vladmandic/human', '@mediabunny/aac-encoder'] },
});
