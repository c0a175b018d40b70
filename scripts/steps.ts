import { spawnSync } from 'node:child_process';
import { existsSync, readdirSync, statSync } from 'node:fs';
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

/** The browser for journeys and measurements: CHROME_PATH, or the first Chromium on the PATH. */
export const findChromium = (): string | undefined =>
  process.env.CHROME_PATH ||
  findTool('chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable');

/** Chromium without a window starts and draws with half the work, but has no camera, microphone or notifications. */
export const findHeadlessShell = (): string | undefined =>
  process.env.CHROME_PATH || findTool('chromium-headless-shell');

function findTool(...names: string[]): string | undefined {
  const folders = (process.env.PATH ?? '').split(delimiter);
  return names
    .flatMap((name) => folders.map((folder) => join(folder, name)))
    .find((path) => existsSync(path));
}
