import { fileURLToPath } from 'node:url';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { aacEncoderWorker } from './scripts/aacEncoderWorker.ts';

export default defineConfig({
  plugins: [react(), aacEncoderWorker()],
  publicDir: 'assets',
  resolve: { alias: { '@': fileURLToPath(new URL('./src', import.meta.url)) } },
  // Files under build/ carry a hash in their name: the host lets browsers keep them for ever.
  build: { assetsDir: 'build', target: 'chrome120', chunkSizeWarningLimit: 1000 },
  worker: { format: 'es' },
  optimizeDeps: { exclude: ['@sqlite.org/sqlite-wasm', '@vladmandic/human', '@mediabunny/aac-encoder'] },
});
