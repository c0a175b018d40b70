/*
 * Turns whatever was thrown into crash reports: `createErrorReporter` makes the function that
 * sends them, and `reportUncaughtErrors` feeds it from the window's events.
 */
import type { CrashReporting } from '@/device/sdk/crashReporting';

export type ReportError = (error: unknown) => void;

export function createErrorReporter(crashReporting: CrashReporting): ReportError {
  return (error) => {
    const { message, stack = '', name } = error instanceof Error ? error : new Error(String(error));
    crashReporting.postCatchedException({ crash_message: message, crash_detail: stack, crash_type: name });
  };
}

export function reportUncaughtErrors(report: ReportError): void {
  // Some script errors reach the window without an error object; their message text is then
  // wrapped in an `Error`.
  window.addEventListener('error', ({ error, message }) => report(error ?? message));
  window.addEventListener('unhandledrejection', ({ reason }) => report(reason));
}
