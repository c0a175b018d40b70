/**
 * Runs one of the scripts in this folder, for example `node scripts/run.mjs start`. Before that, installs
 * missing packages and generates the code for the API's schema. Without a script's name, nothing else
 * happens.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

process.chdir(fileURLToPath(new URL('..', import.meta.url)));

const [name, ...options] = process.argv.slice(2);
if (!arePackagesInstalled()) execFileSync('npm', ['ci', '--no-audit', '--no-fund'], { stdio: 'inherit' });
const { tsImport } = await import('tsx/esm/api');
const load = (script) => tsImport(`./${script}.ts`, import.meta.url);
try {
  (await load('steps')).generateApi();
  if (name) await (await load(name)).default(options);
} catch (error) {
  console.error(error.message);
  process.exit(1);
}

function arePackagesInstalled() {
  if (!existsSync('node_modules/.package-lock.json')) return false;
  const installed = packagesOf('node_modules/.package-lock.json');
  return Object.entries(packagesOf('package-lock.json')).every(
    ([path, { version, optional }]) => path === '' || optional || installed[path]?.version === version,
  );
}

function packagesOf(lockFile) {
  return JSON.parse(readFileSync(lockFile, 'utf8')).packages;
}
