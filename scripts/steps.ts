import { spawnSync } from 'node:child_process';
import { existsSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs';
import { delimiter, join, resolve } from 'node:path';

/** Runs one of the project's tools and shows what it says. The tools find each other on the PATH. */
export function run(tool: string, ...options: string[]): void {
  const PATH = [resolve('node_modules/.bin'), process.env.PATH].join(delimiter);
  const { status, error } = spawnSync(tool, options, { stdio: 'inherit', env: { ...process.env, PATH } });
  if (status !== 0) throw new Error(`${tool} ${options[0] ?? ''} failed`, { cause: error });
}

/** Makes the code of the API's messages from their schema, unless it is newer than the schema. */
export function generateApi(): void {
  const changeTimes = (ending: string) =>
    readdirSync('src/api/schema', { recursive: true, encoding: 'utf8' })
      .filter((path) => path.endsWith(ending))
      .map((path) => statSync(join('src/api/schema', path)).mtimeMs);
  const generated = changeTimes('_pb.ts');
  const isCurrent = generated.length > 0 && Math.max(...changeTimes('.proto')) < Math.min(...generated);
  if (!isCurrent) run('buf', 'generate');
}

/**
 * Builds the app into "dist". It takes the place of the last one only when it is whole: somebody may have that open,
 * and loads its pages from there.
 */
export function buildApp(logLevel: 'warn' | 'error' = 'warn'): void {
  const [next, last] = ['node_modules/.dist-next', 'node_modules/.dist-last'];
  run('vite', 'build', '--logLevel', logLevel, '--outDir', next, '--emptyOutDir');
  rmSync(last, { recursive: true, force: true });
  if (existsSync('dist')) renameSync('dist', last);
  renameSync(next, 'dist');
}
