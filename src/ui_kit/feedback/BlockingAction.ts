import { navigator } from '@/app/navigation/Navigator';
import type { ReportError } from '@/app/phone/reportErrors';
import { hideLoading, showLoading } from './overlay';
import { showAndReportError } from './showAndReportError';

/**
 * The work that a button starts. The app waits for it behind the loading sign: a second tap meanwhile does nothing,
 * and neither does the back button, for what was sent can't be taken back. An error that nobody expected is told to
 * the user and to the developers; there is no result then, nor for a tap that did nothing.
 */
export class BlockingAction {
  private isRunning = false;

  constructor(private readonly reportError: ReportError) {}

  async run<Result>(action: () => Promise<Result>): Promise<Result | undefined> {
    if (this.isRunning) return undefined;
    this.isRunning = true;
    const releaseBack = navigator.top?.addBackHandler(() => {});
    showLoading();
    try {
      return await action();
    } catch (error) {
      showAndReportError(error, this.reportError);
      return undefined;
    } finally {
      this.isRunning = false;
      releaseBack?.();
      hideLoading();
    }
  }
}
