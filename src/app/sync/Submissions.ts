import { Code, ConnectError } from '@connectrpc/connect';
import { reportRpcError } from '@/api/client/reportRpcError';
import { untilReachable } from '@/api/client/untilReachable';
import type { Services } from '../services';
import { sessionScoped } from '../session/sessionScoped';
import { persistedValueAt } from '../stores/PersistedValue';
import { keyOf, type PendingSubmission, PendingSubmissions } from './PendingSubmissions';
import type { SubmissionKind } from './SubmissionKind';
import { sendOnce } from './sendOnce';

/** Older submissions are sent only if the user submits them again. */
const MAX_AGE_MS = 24 * 60 * 60 * 1000;

/**
 * Submits things that must arrive exactly once. Each submission is stored with its time before it is sent. If
 * no answer arrives, or the app is closed in the meantime, the app first checks whether the item exists, and
 * sends the input again only if it doesn't.
 *
 * A submission stays pending until the server has created or refused the item. After several attempts without
 * an answer, the user gets the input back and is told that the submission has failed (`needsManualRetry`).
 * From then on, only the user can send it again, and the app only checks whether it has arrived after all.
 */
export class Submissions {
  private readonly pending: PendingSubmissions;
  private readonly running = new Map<string, Promise<unknown>>();
  /**
   * Submissions that succeeded although the user was told that they had failed, with the times when they were
   * first sent. The user may be about to submit the same input again.
   */
  private readonly foundLater = new Map<string, number>();
  private lastCheck = Promise.resolve();

  constructor(
    private readonly services: Services,
    /** Aborted when the user logs out. Pending submissions are resumed after the account's next login. */
    private readonly signal: AbortSignal,
  ) {
    const storageKey = services.currentUser.unsentKey('submissions');
    this.pending = new PendingSubmissions(persistedValueAt(services, storageKey, []));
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
    return submission !== undefined && !submission.needsManualRetry;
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
      if (this.pending.has(submission)) await this.resumeSubmission(kind, submission);
    }
  }

  private async resumeSubmission(kind: SubmissionKind, submission: PendingSubmission): Promise<void> {
    const { input, firstSentAt, needsManualRetry } = submission;
    if (needsManualRetry || Date.now() - firstSentAt > MAX_AGE_MS) {
      await this.checkExisting(kind, submission);
      return;
    }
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
    const key = keyOf({ name: kind.name, input });
    // If the input was sent before, `sendOnce` first searches for the item that it may have created.
    const previouslySentAt = this.pending.get(key)?.firstSentAt ?? this.foundLater.get(key);
    this.foundLater.delete(key);
    const submission = { name: kind.name, input, firstSentAt: previouslySentAt ?? Date.now() };
    this.pending.put(submission);
    try {
      const result = await sendOnce(kind, this.services, {
        ...submission,
        wasSentBefore: previouslySentAt !== undefined,
        signal: this.signal,
      });
      if (result !== undefined) void this.checkUnanswered(kind);
      return await this.settle(kind, submission, result);
    } catch (error) {
      if (this.signal.aborted) return undefined;
      if (error instanceof ConnectError) {
        await this.onUnanswered(kind, submission, error);
        return undefined;
      }
      await kind.rollback?.(this.services, input);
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
    this.pending.put({ ...submission, needsManualRetry: true });
    if (kind.onUnanswered) await kind.onUnanswered(this.services, submission.input);
    else reportRpcError(error, { isUserAction: true });
  }

  /**
   * Removes a submission once the server has answered. If the user has logged out, the submission stays
   * pending until the account's next login.
   */
  private async settle<Input, Result>(
    kind: SubmissionKind<Input, Result>,
    { input, needsManualRetry }: { input: Input; needsManualRetry?: true },
    result: Result | undefined,
  ): Promise<Result | undefined> {
    if (this.signal.aborted) return undefined;
    if (result !== undefined) await this.onCreated(kind, input, result);
    // With `needsManualRetry`, the user already has the input back.
    else if (!needsManualRetry) await kind.rollback?.(this.services, input);
    this.forget(kind, input);
    return result;
  }

  private async onCreated<Input, Result>(
    kind: SubmissionKind<Input, Result>,
    input: Input,
    result: Result,
  ): Promise<void> {
    try {
      await kind.onSuccess?.(this.services, input, result);
    } catch (error) {
      // Don't throw the error: the user would think that the submission has failed, and submit it again.
      this.services.reportError(error);
    }
  }

  /**
   * Checks whether unanswered submissions have reached the server after all. Called when a newer submission
   * succeeds, because it may be a corrected copy of an unanswered one.
   */
  private async checkUnanswered(kind: SubmissionKind): Promise<void> {
    for (const submission of this.pending.all) {
      if (submission.needsManualRetry && submission.name === kind.name)
        await this.checkExisting(kind, submission);
    }
  }

  /**
   * Handles a submission that the app won't send again. Checks run one after the other. If two ran at the same
   * time for the same submission, the user would see the same warning twice.
   */
  private checkExisting(kind: SubmissionKind, submission: PendingSubmission): Promise<void> {
    this.lastCheck = this.lastCheck.then(() => this.findAndSettle(kind, submission));
    return this.lastCheck;
  }

  /** Checks whether the item exists on the server, and calls the matching callback. */
  private async findAndSettle(kind: SubmissionKind, submission: PendingSubmission): Promise<void> {
    if (!this.pending.has(submission)) return;
    const { input, firstSentAt, needsManualRetry } = submission;
    try {
      const result = await kind.findExisting(this.services, input, firstSentAt);
      // If another user has logged in since, they must not see this submission.
      if (this.signal.aborted || !this.pending.has(submission)) return;
      if (result !== undefined) {
        this.foundLater.set(keyOf(submission), firstSentAt);
        if (needsManualRetry) await kind.onFoundLater?.(this.services, input, result);
      }
      await this.settle(kind, submission, result);
      const isAbandoned = result === undefined && !needsManualRetry;
      if (isAbandoned && !this.signal.aborted) kind.onAbandoned?.(this.services, input);
    } catch (error) {
      // The submission stays pending, so the app checks it again at its next start.
      this.services.reportError(error);
    }
  }
}

export const submissionsOf = sessionScoped((services, signal) => new Submissions(services, signal));
