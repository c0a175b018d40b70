import { fileURLToPath } from 'node:url';
import { defineConfig } from 'vitest/config';

export default defineConfig({
  resolve: { alias: { '@': fileURLToPath(new URL('./src', import.meta.url)) } },
  test: {
    include: ['{src,host,backend,scripts}/**/*.test.{ts,tsx}'],
    environment: 'node',
    // Only a hang should fail a test, never a busy machine.
    testTimeout: 30_000,
    hookTimeout: 30_000,
  },
});
