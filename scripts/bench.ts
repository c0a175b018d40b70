/*
 * Builds the app once, then measures each chosen file in its own child process, so that the
 * benchmarks don't run at the same time. Each result is printed as soon as it arrives, and a
 * failure doesn't stop the remaining benchmarks; it only turns the exit code to 1 at the end.
 */
import { fork } from 'node:child_process';
import { readdirSync } from 'node:fs';
import { prepareBrowsers } from './browsers';
import { buildApp } from './steps';

export interface Measurement {
  what: string;
  value: number;
  unit: string;
  /** The benchmark fails if the value exceeds this limit. */
  limit?: number;
}

export interface Bench {
  name: string;
  measure(): Promise<Measurement[]>;
}

interface Result {
  name: string;
  /** Undefined if the benchmark has failed. */
  measurements?: Measurement[];
}

/**
 * Runs all benchmarks, or those with the given names, one after the other. Exits with an error if one of them
 * fails or exceeds a limit.
 */
export default async function bench(names: string[]): Promise<void> {
  const files = readdirSync('bench').filter((file) => file.endsWith('.bench.ts'));
  const chosen = files.filter((file) => names.length === 0 || names.includes(file.replace('.bench.ts', '')));
  if (chosen.length === 0) throw new Error(`No such benchmark. Available: ${files.join(', ')}`);
  prepareBrowsers();
  buildApp('error');
  let isGood = true;
  for (const [index, file] of chosen.entries()) {
    console.log(`\n${index + 1} of ${chosen.length}: ${file}`);
    const result = await measure(file);
    printResult(result);
    isGood &&= result.measurements !== undefined && !result.measurements.some(isOver);
  }
  process.exit(isGood ? 0 : 1);
}

function measure(file: string): Promise<Result> {
  const worker = fork('scripts/measure.ts', [file], {
    execArgv: ['--import', 'tsx'],
    serialization: 'advanced',
  });
  // The first event decides, because a promise settles only once. A child that exits without a
  // message gives a result without measurements, which counts as failed; after a message, the exit
  // changes nothing.
  return new Promise((resolve) => {
    worker.once('message', (result) => resolve(result as Result));
    worker.once('exit', () => resolve({ name: file }));
  });
}

/**
 * The negated comparison also treats NaN as over the limit, which `value > limit` would not. A
 * value equal to its limit passes.
 */
const isOver = ({ value, limit = Number.POSITIVE_INFINITY }: Measurement) => !(value <= limit);

function printResult({ name, measurements }: Result): void {
  console.log(name);
  if (!measurements) console.log('  FAILED: see the error above');
  for (const measurement of measurements ?? []) {
    const { what, value, unit, limit } = measurement;
    const bound =
      limit === undefined
        ? ''
        : `at most ${Number(limit.toFixed(1))}${isOver(measurement) ? '  TOO HIGH' : ''}`;
    console.log(`  ${what.padEnd(52)} ${value.toFixed(2).padStart(9)} ${unit.padEnd(4)} ${bound}`);
  }
}
