import { Code, ConnectError } from '@connectrpc/connect';
import { reportRpcError } from '@/api/client/reportRpcError';
import { untilReachable } from '@/api/client/untilReachable';
import type { Services } from '../services';
import { sessionScoped } from '../session/sessionScoped';
import { type PersistedValue, persistedValueAt } from '../stores/PersistedValue';
import type { SubmissionKind } from './SubmissionKind';

interface Attempt {
  readonly name: string;
  readonly input: unknown;
  /** When the input was first sent, in milliseconds since 1970. */
  readonly since: number;
  /** The user was told that the submission failed and has the input back. Only the user can send it again. */
  readonly needsManualRetry?: true;
}

/** An attempt as the phone stores it. */
interface StoredAttempt {
  readonly name: string;
  readonly what: unknown;
  readonly since: number;
  readonly isLeft?: true;
}

/** After an interrupted connection, the second attempt often succeeds. */
const MAX_ATTEMPTS = 2;
/** Older submissions are sent only if the user submits them again. */
const MAX_AGE_MS = 24 * 60 * 60 * 1000;

/**
 * Submits things that must arrive exactly once. Each submission is stored with its time before it is sent. If no
 * answer arrives, or the app is closed meanwhile, the app first checks whether the item exists, and sends it again
 * only if it doesn't.
 */
export class Submissions {
  private readonly storage: PersistedValue<StoredAttempt[]>;
  private readonly pending = new Map<string, Attempt>();
  private readonly running = new Map<string, Promise<unknown>>();
  /**
   * When the submission was first sent, for items that exist although the user was told otherwise. The user may be
   * about to send them again.
   */
  private readonly foundLater = new Map<string, number>();

  constructor(
    private readonly services: Services,
    /** Aborted at a logout. Pending submissions continue after the account's next login. */
    private readonly signal: AbortSignal,
  ) {
    this.storage = persistedValueAt(services, services.currentUser.unsentKey('submissions'), []);
    for (const attempt of this.storage.initialValue.map(attemptOf))
      this.pending.set(keyOf(attempt, attempt.input), attempt);
  }

  /** Resolves with what the server has created, or with undefined after the user was told why it failed. */
  submit<Input, Result>(kind: SubmissionKind<Input, Result>, input: Input): Promise<Result | undefined> {
    const key = keyOf(kind, input);
    const submission =
      this.running.get(key) ?? this.attempt(kind, input).finally(() => this.running.delete(key));
    this.running.set(key, submission);
    return submission as Promise<Result | undefined>;
  }

  /** Removes a submission that is complete or that the user has withdrawn. */
  forget({ name }: Pick<SubmissionKind, 'name'>, input: unknown): void {
    this.pending.delete(keyOf({ name }, input));
    this.save();
  }

  /** Whether the submission is being sent, or will be sent once the server can be reached. */
  isPending(name: string, input: unknown): boolean {
    const attempt = this.pending.get(keyOf({ name }, input));
    return attempt !== undefined && !attempt.needsManualRetry;
  }

  get hasPending(): boolean {
    return this.pending.size > 0;
  }

  /** Completes the submissions of earlier runs of the app. */
  async resume(kinds: readonly SubmissionKind[]): Promise<void> {
    for (const attempt of [...this.pending.values()]) {
      const { name, input, since, needsManualRetry } = attempt;
      const kind = kinds.find((one) => one.name === name);
      // A newer version of the app may have stored kinds that this one doesn't know.
      if (!kind) continue;
      await untilReachable(0);
      if (this.signal.aborted) return;
      // Meanwhile the submission may be complete, or the user has sent it again or withdrawn it.
      if (this.pending.get(keyOf(attempt, input)) !== attempt) continue;
      if (needsManualRetry || Date.now() - since > MAX_AGE_MS) await this.checkExisting(kind, attempt);
      else
        await this.submit(kind, input).catch((error) => {
          this.services.reportError(error);
          kind.onAbandoned?.(this.services, input);
        });
    }
  }

  private async attempt<Input, Result>(
    kind: SubmissionKind<Input, Result>,
    input: Input,
  ): Promise<Result | undefined> {
    const key = keyOf(kind, input);
    const firstSentAt = this.pending.get(key)?.since ?? this.foundLater.get(key);
    this.foundLater.delete(key);
    const attempt = { name: kind.name, input, since: firstSentAt ?? Date.now() };
    this.put(attempt);
    try {
      const result = await this.sendIfMissing(kind, attempt, firstSentAt !== undefined);
      if (result !== undefined) void this.checkUnconfirmed(kind);
      return await this.settle(kind, attempt, result);
    } catch (error) {
      if (this.signal.aborted) return undefined;
      if (error instanceof ConnectError) {
        await this.onNoReply(kind, attempt, error);
        return undefined;
      }
      await kind.rollback?.(this.services, input);
      this.forget(kind, input);
      throw error;
    }
  }

  private async onNoReply(kind: SubmissionKind, attempt: Attempt, error: ConnectError): Promise<void> {
    // The session has expired. The submission stays pending until the account's next login.
    if (error.code === Code.Unauthenticated) return;
    await kind.rollback?.(this.services, attempt.input);
    this.put({ ...attempt, needsManualRetry: true });
    if (kind.onUnconfirmed) await kind.onUnconfirmed(this.services, attempt.input);
    else reportRpcError(error, true);
  }

  /** Sends the input up to two times. Before sending it again, checks whether an earlier attempt has arrived. */
  private async sendIfMissing<Input, Result>(
    kind: SubmissionKind<Input, Result>,
    { input, since }: { input: Input; since: number },
    isUnconfirmed: boolean,
  ): Promise<Result | undefined> {
    let lastError: ConnectError | undefined;
    for (let attempt = 1; ; attempt++) {
      this.signal.throwIfAborted();
      const existing =
        isUnconfirmed || lastError ? await kind.findExisting(this.services, input, since) : undefined;
      if (existing !== undefined) return existing;
      // Another user may have logged in while `findExisting` was waiting.
      this.signal.throwIfAborted();
      if (lastError && attempt > MAX_ATTEMPTS) throw lastError;
      try {
        return await kind.send(this.services, input);
      } catch (error) {
        if (!(error instanceof ConnectError)) throw error;
        lastError = error;
      }
    }
  }

  /** After a logout, the submission stays pending until the account's next login. */
  private async settle<Input, Result>(
    kind: SubmissionKind<Input, Result>,
    { input, needsManualRetry }: { input: Input; needsManualRetry?: true },
    result: Result | undefined,
  ): Promise<Result | undefined> {
    if (this.signal.aborted) return undefined;
    if (result !== undefined) await kind.onSuccess?.(this.services, input, result);
    else if (!needsManualRetry) await kind.rollback?.(this.services, input);
    this.forget(kind, input);
    return result;
  }

  /**
   * Call this when the server can be reached again. The submission that was just sent may be a corrected version of
   * one that got no answer.
   */
  private async checkUnconfirmed(kind: SubmissionKind): Promise<void> {
    for (const attempt of [...this.pending.values()])
      if (attempt.needsManualRetry && attempt.name === kind.name) await this.checkExisting(kind, attempt);
  }

  /** Checks whether an item exists that won't be sent again. */
  private async checkExisting(kind: SubmissionKind, attempt: Attempt): Promise<void> {
    const { input, since, needsManualRetry } = attempt;
    const key = keyOf(kind, input);
    try {
      const result = await kind.findExisting(this.services, input, since);
      // The user has sent it again or withdrawn it meanwhile.
      if (this.pending.get(key) !== attempt) return;
      if (result !== undefined) {
        this.foundLater.set(key, since);
        if (needsManualRetry) await kind.onFoundLater?.(this.services, input, result);
      }
      await this.settle(kind, attempt, result);
      if (result === undefined && !needsManualRetry && !this.signal.aborted)
        kind.onAbandoned?.(this.services, input);
    } catch (error) {
      // The next start checks again.
      this.services.reportError(error);
    }
  }

  private put(attempt: Attempt): void {
    this.pending.set(keyOf(attempt, attempt.input), attempt);
    this.save();
  }

  private save(): void {
    this.storage.save([...this.pending.values()].map(storedAttemptOf));
  }
}

const attemptOf = ({ name, what, since, isLeft }: StoredAttempt): Attempt => ({
  name,
  input: what,
  since,
  needsManualRetry: isLeft,
});

const storedAttemptOf = ({ name, input, since, needsManualRetry }: Attempt): StoredAttempt => ({
  name,
  what: input,
  since,
  isLeft: needsManualRetry,
});

const keyOf = ({ name }: Pick<SubmissionKind, 'name'>, input: unknown) => `${name} ${JSON.stringify(input)}`;

export const submissionsOf = sessionScoped((services, signal) => new Submissions(services, signal));
