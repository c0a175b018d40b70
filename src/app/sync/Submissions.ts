import { Code, ConnectError } from '@connectrpc/connect';
import { reportRpcError } from '@/api/client/reportRpcError';
import { untilReachable } from '@/api/client/untilReachable';
import type { Services } from '../services';
import { sessionScoped } from '../session/sessionScoped';
import { type PersistedValue, persistedValueAt } from '../stores/PersistedValue';

/** How something is submitted that must arrive once: a post, a comment, a new place. */
export interface SubmissionKind<Input = unknown, Result = unknown> {
  /** A stored format, as `Input` is: a later run of the app may have to finish it. */
  readonly name: string;
  /** Nothing when it can't be done, which the user has been told. Fails with a ConnectError without an answer. */
  send(services: Services, input: Input): Promise<Result | undefined>;
  /** What an earlier attempt has made since then. Fails with a ConnectError when nobody can say. */
  findExisting(services: Services, input: Input, since: number): Promise<Result | undefined>;
  /** It is there: lists may show it, and the phone needn't keep it any more. */
  onSuccess?(services: Services, input: Input, result: Result): unknown;
  /** It was refused, or no answer came: what had left its form is there again. */
  rollback?(services: Services, input: Input): unknown;
  /** No answer came, and its user has it back. He has gone on: in general words he wouldn't know what is spoken of. */
  onUnconfirmed?(services: Services, input: Input): unknown;
  /** It is there after all, and its user, who had it back, may have changed it or thrown it away since. */
  onFoundLater?(services: Services, input: Input, result: Result): unknown;
  /** It was never made, and by now only its user can want it. He has gone on long ago, and thinks that it is there. */
  onAbandoned?(services: Services, input: Input): unknown;
}

interface Attempt {
  readonly name: string;
  readonly input: unknown;
  readonly since: number;
  /** The user was told that it failed and has it back: only he sends it again. */
  readonly needsManualRetry?: true;
}

/** An attempt as the phone stores it. */
interface StoredAttempt {
  readonly name: string;
  readonly what: unknown;
  readonly since: number;
  readonly isLeft?: true;
}

/** In one go: a line that was broken often carries the second one. */
const ATTEMPTS = 2;
/** In ms: what is older isn't said any more, unless the user says it again. */
const FRESH = 24 * 60 * 60 * 1000;

/**
 * What the user submits and what must arrive once. It is written down with its time before it is sent. Where no answer
 * came, also because the app was ended, it is looked for first, and only then sent again.
 */
export class Submissions {
  private readonly storage: PersistedValue<StoredAttempt[]>;
  private readonly pending = new Map<string, Attempt>();
  private readonly running = new Map<string, Promise<unknown>>();
  /** What turned out to be there, though its user was told otherwise, with its time: he may be about to send it again. */
  private readonly foundLater = new Map<string, number>();

  constructor(
    private readonly services: Services,
    /** Aborted once the account has left, which goes on with all that is open when it returns. */
    private readonly signal: AbortSignal,
  ) {
    this.storage = persistedValueAt(services, services.currentUser.unsentKey('submissions'), []);
    for (const attempt of this.storage.initialValue.map(attemptOf))
      this.pending.set(keyOf(attempt, attempt.input), attempt);
  }

  /** Gives what was made, or nothing: the user has been told why. */
  submit<Input, Result>(kind: SubmissionKind<Input, Result>, input: Input): Promise<Result | undefined> {
    const key = keyOf(kind, input);
    const submission =
      this.running.get(key) ?? this.attempt(kind, input).finally(() => this.running.delete(key));
    this.running.set(key, submission);
    return submission as Promise<Result | undefined>;
  }

  /** It is done, or the user thinks better of it: no later run of the app goes on with it. */
  forget({ name }: Pick<SubmissionKind, 'name'>, input: unknown): void {
    this.pending.delete(keyOf({ name }, input));
    this.save();
  }

  /** Whether it is on its way, or will be once the server can be reached. */
  isPending(name: string, input: unknown): boolean {
    const attempt = this.pending.get(keyOf({ name }, input));
    return attempt !== undefined && !attempt.needsManualRetry;
  }

  get hasPending(): boolean {
    return this.pending.size > 0;
  }

  /** Finishes what an earlier run of the app has begun. */
  async resume(kinds: readonly SubmissionKind[]): Promise<void> {
    for (const attempt of [...this.pending.values()]) {
      const { name, input, since, needsManualRetry } = attempt;
      const kind = kinds.find((one) => one.name === name);
      // An older app doesn't know what a newer one wrote.
      if (!kind) continue;
      await untilReachable(0);
      if (this.signal.aborted) return;
      // By now it may have arrived, or the user has sent it again or withdrawn it.
      if (this.pending.get(keyOf(attempt, input)) !== attempt) continue;
      if (needsManualRetry || Date.now() - since > FRESH) await this.checkExisting(kind, attempt);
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
    const earlier = this.pending.get(key)?.since ?? this.foundLater.get(key);
    this.foundLater.delete(key);
    const attempt = { name: kind.name, input, since: earlier ?? Date.now() };
    this.put(attempt);
    try {
      const result = await this.sendOnce(kind, attempt, earlier !== undefined);
      if (result !== undefined) void this.checkUnconfirmed(kind);
      return await this.settle(kind, attempt, result);
    } catch (error) {
      const isUnanswered = error instanceof ConnectError;
      if (this.signal.aborted || (isUnanswered && error.code === Code.Unauthenticated)) return undefined;
      await kind.rollback?.(this.services, input);
      if (isUnanswered) this.put({ ...attempt, needsManualRetry: true });
      else this.forget(kind, input);
      if (!isUnanswered) throw error;
      if (kind.onUnconfirmed) await kind.onUnconfirmed(this.services, input);
      else reportRpcError(error, true);
      return undefined;
    }
  }

  private async sendOnce<Input, Result>(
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
      // That may take so long that somebody else has logged in.
      this.signal.throwIfAborted();
      if (lastError && attempt > ATTEMPTS) throw lastError;
      try {
        return await kind.send(this.services, input);
      } catch (error) {
        if (!(error instanceof ConnectError)) throw error;
        lastError = error;
      }
    }
  }

  /** The phone may be somebody else's by now: the account hears of it when it returns. */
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

  /** Now there is a line. What has just been sent may be a better version of what got no answer. */
  private async checkUnconfirmed(kind: SubmissionKind): Promise<void> {
    for (const attempt of [...this.pending.values()])
      if (attempt.needsManualRetry && attempt.name === kind.name) await this.checkExisting(kind, attempt);
  }

  /** Nobody sends it any more, but it may be there after all. */
  private async checkExisting(kind: SubmissionKind, attempt: Attempt): Promise<void> {
    const { input, since, needsManualRetry } = attempt;
    const key = keyOf(kind, input);
    try {
      const result = await kind.findExisting(this.services, input, since);
      // The user has sent it again meanwhile, or withdrawn it.
      if (this.pending.get(key) !== attempt) return;
      if (result !== undefined) {
        this.foundLater.set(key, since);
        if (needsManualRetry) await kind.onFoundLater?.(this.services, input, result);
      }
      await this.settle(kind, attempt, result);
      if (result === undefined && !needsManualRetry && !this.signal.aborted)
        kind.onAbandoned?.(this.services, input);
    } catch (error) {
      // The next run looks again.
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

/** For `findExisting`: without an answer nobody knows whether something is there. */
export function requireReply<Reply>(reply: Reply | undefined): Reply {
  if (reply === undefined) throw new ConnectError('Nobody knows whether it is there', Code.Unavailable);
  return reply;
}

export const submissionsOf = sessionScoped((services, signal) => new Submissions(services, signal));
