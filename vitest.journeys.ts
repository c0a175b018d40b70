import { fileURLToPath } from 'node:url';
import { defineConfig } from 'vitest/config';

/** Journeys through the built app in a real browser, with the real host and the stand-in back end. */
export default defineConfig({
  resolve: { alias: { '@': fileURLToPath(new URL('./src', import.meta.url)) } },
  test: {
    include: ['journeys/**/*.journey.ts'],
    globalSetup: 'journeys/support/startServers.ts',
    environment: 'node',
    maxWorkers: 4,
    testTimeout: 60_000,
    hookTimeout: 60_000,
    // A browser on a busy machine may miss a beat; what is really broken fails each time.
    retry: 2,
  },
});
