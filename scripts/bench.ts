import { readdirSync } from 'node:fs';

export interface Measurement {
  what: string;
  value: number;
  unit: string;
  /** The largest value that passes. */
  limit?: number;
}

interface Bench {
  name: string;
  measure(): Promise<Measurement[]>;
}

/** Runs all measurements, or those named, and fails when one is over its limit. */
export default async function bench(names: string[]): Promise<void> {
  const files = readdirSync('bench').filter((file) => file.endsWith('.bench.ts'));
  const chosen = files.filter((file) => names.length === 0 || names.includes(file.replace('.bench.ts', '')));
  if (chosen.length === 0) throw new Error(`No such measurement; there are ${files.join(', ')}`);
  let failures = 0;
  for (const file of chosen) {
    const { name, measure }: Bench = await import(`../bench/${file}`);
    console.log(`\n${name}`);
    for (const { what, value, unit, limit = Number.POSITIVE_INFINITY } of await measure()) {
      const isOver = !(value <= limit);
      if (isOver) failures++;
      const bound = Number.isFinite(limit) ? `at most ${limit}${isOver ? '  TOO HIGH' : ''}` : '';
      console.log(`  ${what.padEnd(52)} ${value.toFixed(2).padStart(9)} ${unit.padEnd(4)} ${bound}`);
    }
  }
  process.exit(failures > 0 ? 1 : 0);
}
