import type { Services } from '../services';
import { keyOf, type PendingSubmission, type PendingSubmissions } from './PendingSubmissions';
import { reportSuccess, type SubmissionKind } from './SubmissionKind';

/**
 * Finds out whether submissions that got no answer have reached the server after all. Handles only submissions
 * that the app doesn't send again: either the user already has the input back, or the submission is too old.
 */
export class LateArrivals {
  /**
   * When each late arrival was first sent, by its key. If the user submits the same input again, the app must
   * find the existing item instead of creating a second one.
   */
  private readonly sentAt = new Map<string, number>();
  private lastCheck = Promise.resolve();

  constructor(
    private readonly services: Services,
    private readonly pending: PendingSubmissions,
    /** Aborted when the user logs out. */
    private readonly signal: AbortSignal,
  ) {}

  /** Returns when a late arrival was first sent, and forgets it. */
  take(key: string): number | undefined {
    const sentAt = this.sentAt.get(key);
    this.sentAt.delete(key);
    return sentAt;
  }

  /** Checks all submissions of this kind that the user believes to have failed. */
  checkReportedFailures(kind: SubmissionKind): void {
    for (const submission of this.pending.all) {
      if (submission.isReportedAsFailed && submission.name === kind.name) void this.check(kind, submission);
    }
  }

  /**
   * Searches for the item on the server and completes the submission. Checks run one after the other. If two
   * ran at the same time for the same submission, the user would see the same warning twice.
   */
  check(kind: SubmissionKind, submission: PendingSubmission): Promise<void> {
    this.lastCheck = this.lastCheck
      .then(() => this.findAndComplete(kind, submission))
      // The submission stays pending, so the app checks it again at its next start.
      .catch(this.services.reportError);
    return this.lastCheck;
  }

  private async findAndComplete(kind: SubmissionKind, submission: PendingSubmission): Promise<void> {
    if (!this.isWaiting(submission)) return;
    const item = await kind.findExisting(this.services, submission.input, submission.firstSentAt);
    if (!this.isWaiting(submission)) return;
    if (item === undefined) await this.giveUp(kind, submission);
    else await this.onArrived(kind, submission, item);
  }

  /**
   * False if the user has submitted the input again or withdrawn it, or has logged out. After the account's
   * next login, the app checks the submission again.
   */
  private isWaiting(submission: PendingSubmission): boolean {
    return !this.signal.aborted && this.pending.has(submission);
  }

  private async onArrived(kind: SubmissionKind, submission: PendingSubmission, item: unknown): Promise<void> {
    const key = keyOf(submission);
    this.sentAt.set(key, submission.firstSentAt);
    if (submission.isReportedAsFailed) await kind.onFoundLater?.(this.services, submission.input, item);
    if (!this.isWaiting(submission)) return;
    await reportSuccess(kind, this.services, submission.input, item);
    this.pending.remove(key);
  }

  private async giveUp(kind: SubmissionKind, submission: PendingSubmission): Promise<void> {
    const { input, isReportedAsFailed } = submission;
    // A user who knows about the failure already has the input back.
    if (!isReportedAsFailed) await kind.rollback?.(this.services, input);
    this.pending.remove(keyOf(submission));
    if (!isReportedAsFailed && !this.signal.aborted) kind.onAbandoned?.(this.services, input);
  }
}
