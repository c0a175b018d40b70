import type { CrashReporting } from '@/device/sdk/crashReporting';

export type ReportError = (error: unknown) => void;

/** Tells the developers about an error that nobody expected. */
export function createErrorReporter(crashReporting: CrashReporting): ReportError {
  return (error) => {
    const { message, stack = '', name } = error instanceof Error ? error : new Error(String(error));
    crashReporting.postCatchedException({ crash_message: message, crash_detail: stack, crash_type: name });
  };
}

/** What no code catches reaches the developers too. */
export function reportUncaughtErrors(report: ReportError): void {
  window.addEventListener('error', ({ error, message }) => report(error ?? message));
  window.addEventListener('unhandledrejection', ({ reason }) => report(reason));
}
