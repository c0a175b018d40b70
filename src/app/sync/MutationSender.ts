import { ConnectError } from '@connectrpc/connect';
import { Backoff } from '@/api/client/Backoff';
import { findConflict } from './conflicts';
import { isSafetyCritical } from './isSafetyCritical';
import { type Mutation, type MutationName, sendMutation } from './mutations';
import type { PendingChange, PendingChanges } from './PendingChanges';
import { MUTATION_MAX_AGE_MS } from './SettledValues';

/** The server's final answer to a mutation. */
export type Outcome = 'confirmed' | 'refused';

/** Sends pending changes to the server, and retries until the server answers. */
export class MutationSender {
  /** The last request of each sequence (see `sequenceOf`). */
  private readonly inFlight = new Map<unknown, Promise<void>>();
  private readonly backoff = new Backoff();

  constructor(
    private readonly pending: PendingChanges,
    private readonly onSettled: (change: PendingChange, outcome: Outcome) => void,
    private readonly reportError: (error: unknown) => void,
    /** Aborted when the user logs out. */
    private readonly signal: AbortSignal,
  ) {}

  /**
   * Sends pending changes now, either all or those of the given kinds. Resolves when the server has answered
   * or can't be reached.
   */
  async flush(kinds: readonly MutationName[] = []): Promise<void> {
    const matching = this.pending.all.filter(
      ({ mutation }) => kinds.length === 0 || kinds.includes(mutation.name),
    );
    await Promise.all(matching.map((change) => this.send(change)));
  }

  /** Sends a change once the user hasn't changed the value again for `debounceMs`. */
  debounce(change: PendingChange, debounceMs: number): void {
    clearTimeout(change.timer);
    change.timer = setTimeout(() => void this.send(change), debounceMs);
  }

  /** Sends a change after the earlier ones of its sequence. */
  send(change: PendingChange): Promise<void> {
    if (this.signal.aborted) return Promise.resolve();
    clearTimeout(change.timer);
    change.timer = undefined;
    const send = () => this.sendUntilSettled(change);
    const sequence = sequenceOf(change.mutation);
    const sending = (this.inFlight.get(sequence) ?? Promise.resolve()).then(send, send);
    this.inFlight.set(sequence, sending);
    return sending;
  }

  /** If the user changes the value again before the server answers, sends the new value as well. */
  private async sendUntilSettled(change: PendingChange): Promise<void> {
    while (this.pending.has(change) && !change.timer) {
      const { mutation } = change;
      const outcome = await this.sendOnce(change);
      if (outcome === 'unanswered') return void this.backoff.retry(() => this.flush());
      this.backoff.reset();
      change.unconfirmedValues = undefined;
      if (outcome === 'confirmed') change.confirmedValue = mutation.value;
      const isLatest = change.mutation === mutation;
      if (isLatest) this.onSettled(change, outcome);
    }
  }

  private async sendOnce(change: PendingChange): Promise<Outcome | 'unanswered'> {
    const { mutation, confirmedValue, unconfirmedValues } = change;
    const unconfirmed = unconfirmedValues && { confirmedValue, unconfirmedValues };
    const isUndone = mutation.value === confirmedValue && !unconfirmed;
    if (isUndone) return 'confirmed';
    if (isExpired(mutation)) return 'refused';
    try {
      const remoteValue = unconfirmed && (await findConflict(mutation, unconfirmed));
      if (remoteValue !== undefined) {
        change.confirmedValue = remoteValue;
        return 'refused';
      }
      change.unconfirmedValues = [...new Set(unconfirmedValues).add(mutation.value)];
      const isAccepted = await sendMutation(mutation, unconfirmed);
      return isAccepted ? 'confirmed' : 'refused';
    } catch (error) {
      if (error instanceof ConnectError) return 'unanswered';
      this.reportError(error);
      return 'refused';
    }
  }
}

/**
 * Mutations of the same sequence are sent one after the other. Otherwise, a user who was followed and then
 * blocked could end up followed.
 *
 * All album photos share a sequence, because the server can only replace the whole album.
 */
const sequenceOf = ({ name, subject }: Mutation) => (name === 'albumPhoto' ? name : subject);

const isExpired = (mutation: Mutation) =>
  Date.now() - mutation.createdAt > MUTATION_MAX_AGE_MS && !isSafetyCritical(mutation);
