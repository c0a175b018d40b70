import { availableParallelism } from 'node:os';
import { fileURLToPath } from 'node:url';
import { defineConfig } from 'vitest/config';
import { BaseSequencer, type TestSpecification } from 'vitest/node';
import { testAccounts } from './backend/seed/demoAccounts.ts';

/**
 * Runs the slowest files first, so that no worker is left with a long one at the end. The face journeys take a
 * minute, although their files are short.
 */
class SlowestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const isSlow = ({ moduleId }: TestSpecification) => moduleId.includes('/faces/');
    const sorted = await super.sort(files);
    return [...sorted.filter(isSlow), ...sorted.filter((file) => !isSlow(file))];
  }
}

/** Tests the built app in a real browser, with the real host and the simulated back end. */
export default defineConfig({
  resolve: { alias: { '@': fileURLToPath(new URL('./src', import.meta.url)) } },
  test: {
    include: ['journeys/**/*.journey.ts'],
    globalSetup: 'journeys/support/startServers.ts',
    environment: 'node',
    // By default, values in the titles of `it.each` are cut off after 40 characters.
    chaiConfig: { truncateThreshold: 120 },
    // Each worker needs its own test account, and the servers need two processors.
    maxWorkers: Math.min(testAccounts.length, Math.max(4, availableParallelism() - 2)),
    // Each worker uses the same browser for all of its files.
    isolate: false,
    sequence: { sequencer: SlowestFirst },
    testTimeout: 60_000,
    hookTimeout: 60_000,
    // A browser on a busy machine can be too slow for a test. Real faults fail every time.
    retry: 2,
    expect: { poll: { timeout: 5000 } },
  },
});
