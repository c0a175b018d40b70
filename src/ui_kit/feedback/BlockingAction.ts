import { navigator } from '@/app/navigation/Navigator';
import type { ReportError } from '@/app/phone/reportErrors';
import { hideLoading, showLoading } from './overlay';
import { showAndReportError } from './showAndReportError';

/**
 * Runs an action that a button has started, and blocks the app until the action ends: a loading indicator
 * appears, and further taps and the back button do nothing. If the action throws, the error is shown to the
 * user and reported.
 */
export class BlockingAction {
  private isRunning = false;

  constructor(private readonly reportError: ReportError) {}

  /** Resolves to undefined if the action throws, or if the previous one is still running. */
  async run<Result>(action: () => Promise<Result>): Promise<Result | undefined> {
    if (this.isRunning) return undefined;
    this.isRunning = true;
    const removeBackHandler = navigator.top?.addBackHandler(() => {});
    showLoading();
    try {
      return await action();
    } catch (error) {
      showAndReportError(error, this.reportError);
      return undefined;
    } finally {
      this.isRunning = false;
      removeBackHandler?.();
      hideLoading();
    }
  }
}
