import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { prepareBrowsers } from './browsers';
import { buildApp, runTool } from './steps';

/** Runs all checks and tests until one fails, and prints how many tests have passed and failed. */
export default function test(): void {
  const reports = mkdtempSync(join(tmpdir(), 'quon-reports-'));
  const runTests = (name: string, ...options: string[]) => {
    const report = join(reports, name);
    runTool(
      'vitest',
      'run',
      '--reporter=default',
      '--reporter=json',
      `--outputFile.json=${report}`,
      ...options,
    );
  };
  try {
    runTool('tsc', '--noEmit');
    runTool('biome', 'check');
    runTests('unit.json');
    // The browser tests run last, because all other checks also work without a browser.
    prepareBrowsers();
    buildApp();
    runTests('journeys.json', '--config', 'vitest.journeys.ts');
  } catch (error) {
    console.error(error instanceof Error ? error.message : error);
    process.exitCode = 1;
  }
  const { passed, failed } = countResults([join(reports, 'unit.json'), join(reports, 'journeys.json')]);
  rmSync(reports, { recursive: true });
  if (passed === 0) process.exitCode = 1;
  console.log(`${passed} passed, ${failed} failed`);
}

function countResults(reports: string[]): { passed: number; failed: number } {
  const total = { passed: 0, failed: 0 };
  for (const report of reports.filter(existsSync)) {
    const { numPassedTests, numFailedTests, testResults } = JSON.parse(readFileSync(report, 'utf8'));
    total.passed += numPassedTests;
    total.failed += numFailedTests;
    reportRetries(testResults);
  }
  return total;
}

interface TestFile {
  assertionResults: { status: string; fullName: string; failureMessages: string[] }[];
}

/** Prints the errors of tests that have passed only after a retry. No other report shows these errors. */
function reportRetries(files: TestFile[]): void {
  for (const { status, fullName, failureMessages } of files.flatMap((file) => file.assertionResults))
    if (status === 'passed' && failureMessages.length > 0)
      console.log(`Passed only after a retry: ${fullName}\n${failureMessages.join('\n')}\n`);
}
