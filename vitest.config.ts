import { availableParallelism } from 'node:os';
import { fileURLToPath } from 'node:url';
import { defineConfig } from 'vitest/config';

// Where most users are. On Greenwich's own clock, a time that is read or told by it looks right.
process.env.TZ = 'Asia/Shanghai';

export default defineConfig({
  resolve: { alias: { '@': fileURLToPath(new URL('./src', import.meta.url)) } },
  test: {
    include: ['{src,host,backend,scripts}/**/*.test.{ts,tsx}'],
    environment: 'node',
    // The longest tests mostly wait: for real servers, and for what comes after a while.
    maxWorkers: Math.ceil(availableParallelism() * 1.75),
    pool: 'threads',
    // Some tests talk to real servers in real time, beside all others.
    retry: 2,
    // Only a hang should fail a test, never a busy machine.
    testTimeout: 30_000,
    hookTimeout: 30_000,
    // The calls' library throws this past everybody when a back end ends while the connection to it rests.
    onUnhandledError: ({ message }) => !message.includes('GOAWAY without any open streams'),
  },
});
