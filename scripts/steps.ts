import { spawnSync } from 'node:child_process';
import { existsSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs';
import { delimiter, join, resolve } from 'node:path';

/**
 * Runs one of the project's tools and shows its output. The tools
 * are added to the PATH, so that they can start each other.
 */
export function runTool(tool: string, ...options: string[]): void {
  const PATH = [resolve('node_modules/.bin'), process.env.PATH].join(delimiter);
  const { status, error } = spawnSync(tool, options, { stdio: 'inherit', env: { ...process.env, PATH } });
  if (status !== 0) throw new Error(`${tool} ${options[0] ?? ''} failed`, { cause: error });
}

/** Generates the code for the API's schema if the schema has changed. */
export function generateApi(): void {
  const changeTimes = (ending: string) =>
    readdirSync('src/api/schema', { recursive: true, encoding: 'utf8' })
      .filter((path) => path.endsWith(ending))
      .map((path) => statSync(join('src/api/schema', path)).mtimeMs);
  const generated = changeTimes('_pb.ts');
  const isCurrent = generated.length > 0 && Math.max(...changeTimes('.proto')) < Math.min(...generated);
  if (!isCurrent) runTool('buf', 'generate');
}

/**
 * Builds the app into "dist". The new build replaces the old one only when it is complete, because running
 * apps still load their pages from there.
 */
export function buildApp(logLevel: 'warn' | 'error' = 'warn'): void {
  const [next, last] = ['node_modules/.dist-next', 'node_modules/.dist-last'];
  runTool('vite', 'build', '--logLevel', logLevel, '--outDir', next, '--emptyOutDir');
  rmSync(last, { recursive: true, force: true });
  if (existsSync('dist')) renameSync('dist', last);
  renameSync(next, 'dist');
}
