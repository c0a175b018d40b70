/**
 * Defines the crash reporting calls that the app can make, and a browser version that prints each
 * report with `console.error`. Its `setUserId` stores an id that `postCatchedException` puts into
 * the reports.
 */
interface CrashReport {
  crash_message: string;
  crash_detail: string;
  crash_type: string;
}

export interface CrashReportingOptions {
  appId: string;
  debugMode: boolean;
  /** In seconds. */
  initDelay: number;
  /** ANR stands for "application not responding". */
  enableCatchAnrTrace: boolean;
  enableRecordAnrMainStack: boolean;
  uploadLogs: boolean;
  blockMonitor: { enabled: boolean; timeout: number };
  detectUnexpectedExit: boolean;
  symbolicateInProcess: boolean;
}

export interface CrashReporting {
  initialize(options: CrashReportingOptions): Promise<{ message: string; appId: string; isSuccess: boolean }>;
  postCatchedException(report: CrashReport): Promise<void>;
  setUserId(user: { userId: string }): Promise<void>;
}

/** Simulates the crash reporting SDK by writing the reports to the browser's console. */
export class ConsoleCrashReporting implements CrashReporting {
  private userId = '';

  /**
   * Reads only `appId`; the other options have no effect here. Reports can be posted without
   * calling this first.
   */
  async initialize({ appId }: CrashReportingOptions) {
    return { message: 'Reports go to the console', appId, isSuccess: true };
  }

  async postCatchedException({ crash_type, crash_message, crash_detail }: CrashReport): Promise<void> {
    console.error(`Crash report, user "${this.userId}": ${crash_type}: ${crash_message}\n${crash_detail}`);
  }

  /**
   * Affects only later reports, because each message is built with the id that is set at that
   * moment.
   */
  async setUserId({ userId }: { userId: string }): Promise<void> {
    this.userId = userId;
  }
}
