import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { prepareBrowsers } from './browsers';
import { buildApp, run } from './steps';

/** Checks everything, stops at the first failure, and says at the end how many tests passed and failed. */
export default function test(): void {
  const reports = mkdtempSync(join(tmpdir(), 'quon-reports-'));
  const runTests = (name: string, ...options: string[]) => {
    const report = join(reports, name);
    run('vitest', 'run', '--reporter=default', '--reporter=json', `--outputFile.json=${report}`, ...options);
  };
  try {
    run('tsc', '--noEmit');
    run('biome', 'check');
    runTests('unit.json');
    // Only now: everything above also runs on machines without a browser.
    prepareBrowsers();
    buildApp();
    runTests('journeys.json', '--config', 'vitest.journeys.ts');
  } catch (error) {
    console.error(error instanceof Error ? error.message : error);
    process.exitCode = 1;
  }
  const { passed, failed } = sumUp([join(reports, 'unit.json'), join(reports, 'journeys.json')]);
  rmSync(reports, { recursive: true });
  if (passed === 0) process.exitCode = 1;
  console.log(`${passed} passed, ${failed} failed`);
}

function sumUp(reports: string[]): { passed: number; failed: number } {
  const sum = { passed: 0, failed: 0 };
  for (const report of reports.filter(existsSync)) {
    const { numPassedTests, numFailedTests, testResults } = JSON.parse(readFileSync(report, 'utf8'));
    sum.passed += numPassedTests;
    sum.failed += numFailedTests;
    tellSecondTries(testResults);
  }
  return sum;
}

interface TestFile {
  assertionResults: { status: string; fullName: string; failureMessages: string[] }[];
}

/** Each of them has a cause, of which nothing else is left. */
function tellSecondTries(files: TestFile[]): void {
  for (const { status, fullName, failureMessages } of files.flatMap((file) => file.assertionResults))
    if (status === 'passed' && failureMessages.length > 0)
      console.log(`Only a further try passed: ${fullName}\n${failureMessages.join('\n')}\n`);
}
