import { Code, ConnectError } from '@connectrpc/connect';
import { reportRpcError } from '@/api/client/reportRpcError';
import { untilReachable } from '@/api/client/untilReachable';
import type { Services } from '../services';
import { sessionScoped } from '../session/sessionScoped';
import { persistedValueAt } from '../stores/PersistedValue';
import { LateArrivals } from './LateArrivals';
import { keyOf, type PendingSubmission, PendingSubmissions } from './PendingSubmissions';
import { reportSuccess, type SubmissionKind } from './SubmissionKind';
import { sendOnce } from './sendOnce';

/** Older submissions are sent only if the user submits them again. */
const MAX_AGE_MS = 24 * 60 * 60 * 1000;

/**
 * Submits things that must arrive exactly once. Each submission is stored with its time before it is sent. If
 * no answer arrives, or the app is closed in the meantime, the app first checks whether the item exists, and
 * sends the input again only if it doesn't.
 *
 * A submission stays pending until the server has created or refused the item. After several attempts without
 * an answer, the user gets the input back and is told that the submission has failed. From then on, only the
 * user can send it again, and the app only checks whether it has arrived after all (see `LateArrivals`).
 */
export class Submissions {
  private readonly pending: PendingSubmissions;
  private readonly lateArrivals: LateArrivals;
  private readonly running = new Map<string, Promise<unknown>>();

  constructor(
    private readonly services: Services,
    /** Aborted when the user logs out. Pending submissions are resumed after the account's next login. */
    private readonly signal: AbortSignal,
  ) {
    const storageKey = services.currentUser.unsentKey('submissions');
    this.pending = new PendingSubmissions(persistedValueAt(services, storageKey, []));
    this.lateArrivals = new LateArrivals(services, this.pending, signal);
  }

  /**
   * Resolves with the item that the server has created. If the submission fails, tells the user why and
   * resolves with undefined.
   */
  submit<Input, Result>(kind: SubmissionKind<Input, Result>, input: Input): Promise<Result | undefined> {
    const key = keyOf({ name: kind.name, input });
    const submitting =
      this.running.get(key) ?? this.submitOnce(kind, input).finally(() => this.running.delete(key));
    this.running.set(key, submitting);
    return submitting as Promise<Result | undefined>;
  }

  /** Removes a submission that is complete or that the user has withdrawn. */
  forget({ name }: Pick<SubmissionKind, 'name'>, input: unknown): void {
    this.pending.remove(keyOf({ name, input }));
  }

  /** Whether the submission is being sent, or will be sent once the server can be reached. */
  isPending(name: string, input: unknown): boolean {
    const submission = this.pending.get(keyOf({ name, input }));
    return submission !== undefined && !submission.isReportedAsFailed;
  }

  get hasPending(): boolean {
    return this.pending.all.length > 0;
  }

  /** Completes submissions that were still pending when the app was closed or the user logged out. */
  async resume(kinds: readonly SubmissionKind[]): Promise<void> {
    for (const submission of this.pending.all) {
      const kind = kinds.find(({ name }) => name === submission.name);
      // A newer version of the app may have stored kinds that this one doesn't know.
      if (!kind) continue;
      await untilReachable(0);
      if (this.signal.aborted) return;
      if (!this.pending.has(submission)) continue;
      const isTooOld = Date.now() - submission.firstSentAt > MAX_AGE_MS;
      if (submission.isReportedAsFailed || isTooOld) await this.lateArrivals.check(kind, submission);
      else await this.submitAgain(kind, submission.input);
    }
  }

  private async submitAgain(kind: SubmissionKind, input: unknown): Promise<void> {
    try {
      await this.submit(kind, input);
    } catch (error) {
      this.services.reportError(error);
      kind.onAbandoned?.(this.services, input);
    }
  }

  private async submitOnce<Input, Result>(
    kind: SubmissionKind<Input, Result>,
    input: Input,
  ): Promise<Result | undefined> {
    const { services, signal } = this;
    const key = keyOf({ name: kind.name, input });
    const lateArrivalSentAt = this.lateArrivals.take(key);
    // If the input was sent before, `sendOnce` first searches for the item that it may have created.
    const previouslySentAt = this.pending.get(key)?.firstSentAt ?? lateArrivalSentAt;
    const submission = { name: kind.name, input, firstSentAt: previouslySentAt ?? Date.now() };
    this.pending.put(submission);
    try {
      const wasSentBefore = previouslySentAt !== undefined;
      const result = await sendOnce(kind, services, { ...submission, wasSentBefore, signal });
      // After a logout, the submission stays pending until the account's next login.
      if (signal.aborted) return undefined;
      if (result === undefined) {
        await kind.rollback?.(services, input);
      } else {
        // This submission may be a corrected copy of one that got no answer.
        this.lateArrivals.checkReportedFailures(kind);
        await reportSuccess(kind, services, input, result);
      }
      this.forget(kind, input);
      return result;
    } catch (error) {
      if (signal.aborted) return undefined;
      if (error instanceof ConnectError) {
        await this.onUnanswered(kind, submission, error);
        return undefined;
      }
      await kind.rollback?.(services, input);
      this.forget(kind, input);
      throw error;
    }
  }

  /** Gives the input back to the user, who decides whether to submit it again. */
  private async onUnanswered(
    kind: SubmissionKind,
    submission: PendingSubmission,
    error: ConnectError,
  ): Promise<void> {
    // The session has expired. The submission stays pending until the account's next login.
    if (error.code === Code.Unauthenticated) return;
    await kind.rollback?.(this.services, submission.input);
    this.pending.put({ ...submission, isReportedAsFailed: true });
    if (kind.onUnanswered) await kind.onUnanswered(this.services, submission.input);
    else reportRpcError(error, { isUserAction: true });
  }
}

export const submissionsOf = sessionScoped((services, signal) => new Submissions(services, signal));
