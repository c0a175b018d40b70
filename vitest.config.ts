import { availableParallelism } from 'node:os';
import { fileURLToPath } from 'node:url';
import { defineConfig } from 'vitest/config';

// The time zone of most users. In UTC, code that mistakes UTC for local time would pass.
process.env.TZ = 'Asia/Shanghai';

export default defineConfig({
  resolve: { alias: { '@': fileURLToPath(new URL('./src', import.meta.url)) } },
  test: {
    include: ['{src,host,backend,scripts}/**/*.test.{ts,tsx}'],
    environment: 'node',
    // By default, values in the titles of `it.each` are cut off after 40 characters.
    chaiConfig: { truncateThreshold: 120 },
    // More workers than processors, because the longest tests mostly wait for servers and timers.
    maxWorkers: Math.ceil(availableParallelism() * 1.75),
    pool: 'threads',
    // Also restores the methods that a failed test has replaced with `vi.spyOn`.
    restoreMocks: true,
    // Some tests use real servers and real time, so they can fail on a busy machine.
    retry: 2,
    // Long enough for a busy machine: only a test that hangs should time out.
    testTimeout: 30_000,
    hookTimeout: 30_000,
    // `vitest.setup.ts` sets the same limit for `vi.waitFor`.
    expect: { poll: { timeout: 15_000 } },
    setupFiles: 'vitest.setup.ts',
    // The gRPC library throws this error outside of any call when a server stops while the connection to it is idle.
    onUnhandledError: ({ message }) => !message.includes('GOAWAY without any open streams'),
  },
});
