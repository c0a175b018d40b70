import { navigator } from '@/app/navigation/Navigator';
import type { ReportError } from '@/app/phone/reportErrors';
import { hideLoading, showLoading } from './overlay';
import { tellFailure } from './tellFailure';

/**
 * The work that a button starts. The app waits for it behind the loading sign: a second tap meanwhile does nothing,
 * and neither does the back button, for what was sent can't be taken back. An error that nobody expected is told to
 * the user and to the developers; there is no result then, nor for a tap that did nothing.
 */
export class ButtonWork {
  private running = false;

  constructor(private readonly reportError: ReportError) {}

  async run<Result>(work: () => Promise<Result>): Promise<Result | undefined> {
    if (this.running) return undefined;
    this.running = true;
    const releaseBack = navigator.top?.handleBack(() => {});
    showLoading();
    try {
      return await work();
    } catch (error) {
      tellFailure(error, this.reportError);
      return undefined;
    } finally {
      this.running = false;
      releaseBack?.();
      hideLoading();
    }
  }
}
