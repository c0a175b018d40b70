import type { Bench } from './bench';

/**
 * Runs one benchmark in a process of its own. When the process exits, everything that the benchmark has
 * started also ends.
 */
const { name, measure }: Bench = await import(`../bench/${process.argv[2]}`);
const measurements = await measure();
process.send!({ name, measurements }, () => process.exit());
