import { navigator } from '@/app/navigation/Navigator';
import type { ReportError } from '@/app/phone/reportErrors';
import { hideLoading, showLoading } from './overlay';
import { tellFailure } from './tellFailure';

/**
 * The work that a button starts. The app waits for it behind the loading sign: a second tap meanwhile does nothing,
 * and neither does the back button, for what was sent can't be taken back. An error that nobody expected is told to
 * the user and to the developers.
 */
export class ButtonWork {
  private running = false;

  constructor(private readonly reportError: ReportError) {}

  async run(work: () => Promise<unknown>): Promise<void> {
    if (this.running) return;
    this.running = true;
    const releaseBack = navigator.top?.handleBack(() => {});
    showLoading();
    try {
      await work();
    } catch (error) {
      tellFailure(error, this.reportError);
    } finally {
      this.running = false;
      releaseBack?.();
      hideLoading();
    }
  }
}
