import type { Bench } from './bench';

/** Takes one file's measurements in a process of its own: whatever it started ends with it. */
const { name, measure }: Bench = await import(`../bench/${process.argv[2]}`);
const measurements = await measure();
process.send!({ name, measurements }, () => process.exit());
