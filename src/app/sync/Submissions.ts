import { Code, ConnectError } from '@connectrpc/connect';
import { reportRpcError } from '@/api/client/reportRpcError';
import { untilReachable } from '@/api/client/untilReachable';
import type { Services } from '../services';
import { ofSession } from '../session/Session';
import { type Note, noteAt } from '../stores/Note';

/** How something is submitted that must arrive once: a post, a comment, a new place. */
export interface SubmissionKind<What = unknown, Made = unknown> {
  /** A stored format, as `What` is: a later run of the app may have to finish it. */
  readonly name: string;
  /** Nothing when it can't be done, which the user has been told. Fails with a ConnectError without an answer. */
  send(services: Services, what: What): Promise<Made | undefined>;
  /** What an earlier attempt has made since then. Fails with a ConnectError when nobody can say. */
  find(services: Services, what: What, since: number): Promise<Made | undefined>;
  /** It is there: lists may show it, and the phone needn't keep it any more. */
  finish?(services: Services, what: What, made: Made): unknown;
  /** It was refused, or no answer came: what had left its form is there again. */
  giveBack?(services: Services, what: What): unknown;
  /** No answer came, and its user has it back. He has gone on: in general words he wouldn't know what is spoken of. */
  tellLeft?(services: Services, what: What): unknown;
  /** It is there after all, and its user, who had it back, may have changed it or thrown it away since. */
  tellFound?(services: Services, what: What, made: Made): unknown;
  /** It was never made, and by now only its user can want it. He has gone on long ago, and thinks that it is there. */
  tellUnmade?(services: Services, what: What): unknown;
}

interface Attempt {
  readonly name: string;
  readonly what: unknown;
  readonly since: number;
  /** The user was told that it failed and has it back: only he sends it again. */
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
  private readonly note: Note<Attempt[]>;
  private readonly open = new Map<string, Attempt>();
  private readonly running = new Map<string, Promise<unknown>>();
  /** What turned out to be there, though its user was told otherwise, with its time: he may be about to send it again. */
  private readonly found = new Map<string, number>();

  constructor(
    private readonly services: Services,
    /** Aborted once the account has left, which goes on with all that is open when it returns. */
    private readonly signal: AbortSignal,
  ) {
    this.note = noteAt(services, services.currentUser.begunKey('submissions'), []);
    for (const attempt of this.note.kept) this.open.set(nameOf(attempt, attempt.what), attempt);
  }

  /** Gives what was made, or nothing: the user has been told why. */
  submit<What, Made>(kind: SubmissionKind<What, Made>, what: What): Promise<Made | undefined> {
    const name = nameOf(kind, what);
    const work = this.running.get(name) ?? this.attempt(kind, what).finally(() => this.running.delete(name));
    this.running.set(name, work);
    return work as Promise<Made | undefined>;
  }

  /** It is done, or the user thinks better of it: no later run of the app goes on with it. */
  forget({ name }: Pick<SubmissionKind, 'name'>, what: unknown): void {
    this.open.delete(nameOf({ name }, what));
    this.save();
  }

  /** Whether it is on its way, or will be once the server can be reached. */
  isOpen(name: string, what: unknown): boolean {
    const attempt = this.open.get(nameOf({ name }, what));
    return attempt !== undefined && !attempt.isLeft;
  }

  get hasOpen(): boolean {
    return this.open.size > 0;
  }

  /** Finishes what an earlier run of the app has begun. */
  async resume(kinds: readonly SubmissionKind[]): Promise<void> {
    for (const attempt of [...this.open.values()]) {
      const { name, what, since, isLeft } = attempt;
      const kind = kinds.find((one) => one.name === name);
      // An older app doesn't know what a newer one wrote.
      if (!kind) continue;
      await untilReachable(0);
      if (this.signal.aborted) return;
      // By now it may have arrived, or the user has sent it again or withdrawn it.
      if (this.open.get(nameOf(attempt, what)) !== attempt) continue;
      if (isLeft || Date.now() - since > FRESH) await this.look(kind, attempt);
      else
        await this.submit(kind, what).catch((error) => {
          this.services.reportError(error);
          kind.tellUnmade?.(this.services, what);
        });
    }
  }

  private async attempt<What, Made>(kind: SubmissionKind<What, Made>, what: What): Promise<Made | undefined> {
    const key = nameOf(kind, what);
    const earlier = this.open.get(key)?.since ?? this.found.get(key);
    this.found.delete(key);
    const attempt = { name: kind.name, what, since: earlier ?? Date.now() };
    this.keep(attempt);
    try {
      const made = await this.sendOnce(kind, attempt, earlier !== undefined);
      if (made !== undefined) void this.lookForLeft(kind);
      return await this.finish(kind, attempt, made);
    } catch (error) {
      const isLost = error instanceof ConnectError;
      if (this.signal.aborted || (isLost && error.code === Code.Unauthenticated)) return undefined;
      await kind.giveBack?.(this.services, what);
      if (isLost) this.keep({ ...attempt, isLeft: true });
      else this.forget(kind, what);
      if (!isLost) throw error;
      if (kind.tellLeft) await kind.tellLeft(this.services, what);
      else reportRpcError(error, true);
      return undefined;
    }
  }

  private async sendOnce<What, Made>(
    kind: SubmissionKind<What, Made>,
    { what, since }: { what: What; since: number },
    isDoubtful: boolean,
  ): Promise<Made | undefined> {
    let lost: ConnectError | undefined;
    for (let attempt = 1; ; attempt++) {
      this.signal.throwIfAborted();
      const found = isDoubtful || lost ? await kind.find(this.services, what, since) : undefined;
      if (found !== undefined) return found;
      // That may take so long that somebody else has logged in.
      this.signal.throwIfAborted();
      if (lost && attempt > ATTEMPTS) throw lost;
      try {
        return await kind.send(this.services, what);
      } catch (error) {
        if (!(error instanceof ConnectError)) throw error;
        lost = error;
      }
    }
  }

  /** The phone may be somebody else's by now: the account hears of it when it returns. */
  private async finish<What, Made>(
    kind: SubmissionKind<What, Made>,
    { what, isLeft }: { what: What; isLeft?: true },
    made: Made | undefined,
  ): Promise<Made | undefined> {
    if (this.signal.aborted) return undefined;
    if (made !== undefined) await kind.finish?.(this.services, what, made);
    else if (!isLeft) await kind.giveBack?.(this.services, what);
    this.forget(kind, what);
    return made;
  }

  /** Now there is a line. What has just been sent may be a better version of what got no answer. */
  private async lookForLeft(kind: SubmissionKind): Promise<void> {
    for (const attempt of [...this.open.values()])
      if (attempt.isLeft && attempt.name === kind.name) await this.look(kind, attempt);
  }

  /** Nobody sends it any more, but it may be there after all. */
  private async look(kind: SubmissionKind, attempt: Attempt): Promise<void> {
    const { what, since, isLeft } = attempt;
    const key = nameOf(kind, what);
    try {
      const made = await kind.find(this.services, what, since);
      // The user has sent it again meanwhile, or withdrawn it.
      if (this.open.get(key) !== attempt) return;
      if (made !== undefined) {
        this.found.set(key, since);
        if (isLeft) await kind.tellFound?.(this.services, what, made);
      }
      await this.finish(kind, attempt, made);
      if (made === undefined && !isLeft && !this.signal.aborted) kind.tellUnmade?.(this.services, what);
    } catch (error) {
      // The next run looks again.
      this.services.reportError(error);
    }
  }

  private keep(attempt: Attempt): void {
    this.open.set(nameOf(attempt, attempt.what), attempt);
    this.save();
  }

  private save(): void {
    this.note.keep([...this.open.values()]);
  }
}

const nameOf = ({ name }: Pick<SubmissionKind, 'name'>, what: unknown) => `${name} ${JSON.stringify(what)}`;

/** For `find`: without an answer nobody knows whether something is there. */
export function answered<Reply>(reply: Reply | undefined): Reply {
  if (reply === undefined) throw new ConnectError('Nobody knows whether it is there', Code.Unavailable);
  return reply;
}

export const submissionsOf = ofSession((services, signal) => new Submissions(services, signal));
