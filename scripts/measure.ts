import type { Bench } from './bench';

/** Runs one benchmark in its own process, so that everything it has started ends with it. */
const { name, measure }: Bench = await import(`../bench/${process.argv[2]}`);
const measurements = await measure();
process.send!({ name, measurements }, () => process.exit());
