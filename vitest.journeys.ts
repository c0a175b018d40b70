import { availableParallelism } from 'node:os';
import { fileURLToPath } from 'node:url';
import { defineConfig } from 'vitest/config';
import { BaseSequencer, type TestSpecification } from 'vitest/node';
import { testAccounts } from './backend/seed/demoAccounts.ts';

/** The largest files first, so that none is left over at the end; faces take a minute with few lines. */
class SlowestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const isSlow = ({ moduleId }: TestSpecification) => moduleId.includes('/faces/');
    const sorted = await super.sort(files);
    return [...sorted.filter(isSlow), ...sorted.filter((file) => !isSlow(file))];
  }
}

/** Journeys through the built app in a real browser, with the real host and the stand-in back end. */
export default defineConfig({
  resolve: { alias: { '@': fileURLToPath(new URL('./src', import.meta.url)) } },
  test: {
    include: ['journeys/**/*.journey.ts'],
    globalSetup: 'journeys/support/startServers.ts',
    environment: 'node',
    // Each has an account of its own, and the servers take what is left of the machine.
    maxWorkers: Math.min(testAccounts.length, Math.max(4, availableParallelism() - 2)),
    // A worker keeps its browser from file to file.
    isolate: false,
    sequence: { sequencer: SlowestFirst },
    testTimeout: 60_000,
    hookTimeout: 60_000,
    // A browser on a busy machine may miss a beat, or take a second more; what is really broken fails each time.
    retry: 2,
    expect: { poll: { timeout: 5000 } },
  },
});
