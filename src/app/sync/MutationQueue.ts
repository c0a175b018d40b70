import { ConnectError } from '@connectrpc/connect';
import { Backoff } from '@/api/client/Backoff';
import { sessionScoped } from '../session/sessionScoped';
import { type PersistedValue, persistedValueAt } from '../stores/PersistedValue';
import { ConfirmedMutations, MUTATION_MAX_AGE_MS, type StoredConfirmedMutation } from './ConfirmedMutations';
import { findConflict } from './conflicts';
import { isSafetyCritical } from './isSafetyCritical';
import { FROM_CACHE, nextTimestamp } from './logicalClock';
import { type Mutation, type MutationName, type Subject, sendMutation, type Value } from './mutations';
import { keyOf, type PendingMutation, PendingMutations, type StoredMutation } from './PendingMutations';

/** If the server refuses a change, the previous value is shown again. */
export type MutationState = 'pending' | 'confirmed' | 'refused';

type Listener = (subject: unknown, value: unknown, state: MutationState) => void;

interface Change<Of> {
  /** The previous value, undefined if it isn't known. */
  from?: Of;
  to: Of;
  debounceMs?: number;
}

/** A change is sent once the user hasn't changed the value again for this long. */
export const MUTATION_DEBOUNCE_MS = 2000;

/**
 * The logical time of mutations that were confirmed before the app was restarted. It is later than cached
 * replies and earlier than all new requests.
 */
const PREVIOUS_RUN = FROM_CACHE + 0.5;

const noStorage = { initialValue: [], save() {} };

/**
 * Shows the user's changes immediately and sends them to the server (optimistic updates). Pending changes are
 * stored on the phone and retried until the server answers, even after a restart of the app. If the user
 * changes a value again, only the latest change stays pending.
 */
export class MutationQueue {
  private readonly pending: PendingMutations;
  /** The last request of each sequence (see `sequenceOf`). */
  private readonly inFlight = new Map<unknown, Promise<void>>();
  /**
   * The values that the server has confirmed, or that were restored after it refused a change. `settledAt` is
   * the logical time of the server's answer.
   */
  private readonly settledValues = new Map<string, { value: unknown; settledAt: number }>();
  private readonly confirmed: ConfirmedMutations;
  private readonly listeners = new Map<MutationName, Set<Listener>>();
  private readonly backoff = new Backoff();

  constructor(
    pendingStorage: PersistedValue<StoredMutation[]> = noStorage,
    confirmedStorage: PersistedValue<StoredConfirmedMutation[]> = noStorage,
    private readonly reportError: (error: unknown) => void = () => {},
    private readonly signal = new AbortController().signal,
  ) {
    this.pending = new PendingMutations(pendingStorage);
    this.confirmed = new ConfirmedMutations(confirmedStorage);
    for (const mutation of this.confirmed.all)
      this.settledValues.set(keyOf(mutation), { value: mutation.value, settledAt: PREVIOUS_RUN });
  }

  /**
   * Shows a change immediately and sends it to the server. With `debounceMs`, quick taps are combined into
   * one request, but changes that protect the user, such as blocking someone, are always sent immediately.
   *
   * If the server refuses the change, the user sees the reason and the previous value, and the promise
   * resolves with false.
   */
  async mutate<Name extends MutationName>(
    name: Name,
    subject: Subject<Name>,
    { from: previousValue, to: value, debounceMs = 0 }: Change<Value<Name>>,
  ): Promise<boolean> {
    const key = keyOf({ name, subject });
    const pending = this.pending.get(key);
    clearTimeout(pending?.timer);
    const mutation: PendingMutation = {
      name,
      subject,
      value,
      createdAt: Date.now(),
      confirmedValue: pending ? mergeConfirmedValues(pending.confirmedValue, previousValue) : previousValue,
      unconfirmedValues: pending?.unconfirmedValues,
    };
    const isDebounced = debounceMs > 0 && !isSafetyCritical(mutation);
    if (isDebounced) mutation.timer = setTimeout(() => void this.send(key), debounceMs);
    this.pending.put(mutation);
    this.notify(mutation, value, 'pending');
    if (!isDebounced) await this.send(key);
    return this.userValue(name, subject) === value;
  }

  /**
   * Returns the value that the user has chosen, if the reply to a request that was sent at the time `since` may
   * not contain it yet. Otherwise returns undefined, so that the reply's value is shown:
   * `userValue('like', postId, { since: requestedAt }) ?? reply.like`.
   *
   * Without `since`, returns the latest value that this phone remembers. If the server has refused the user's
   * change, returns the previous value.
   */
  userValue<Name extends MutationName>(
    name: Name,
    subject: Subject<Name>,
    { since = FROM_CACHE }: { since?: number } = {},
  ): Value<Name> | undefined {
    const pending = this.pendingValue(name, subject);
    if (pending !== undefined) return pending;
    const settled = this.settledValues.get(keyOf({ name, subject }));
    return settled && settled.settledAt > since ? (settled.value as Value<Name>) : undefined;
  }

  /** Returns the user's own value while the server hasn't confirmed or refused it. */
  pendingValue<Name extends MutationName>(name: Name, subject: Subject<Name>): Value<Name> | undefined {
    return this.pending.get(keyOf({ name, subject }))?.value as Value<Name> | undefined;
  }

  /**
   * Calls the listener when the user changes a value, and again when the server confirms or refuses the
   * change. After a refusal, the listener receives the previous value. Changes that are already pending are
   * passed on immediately. Returns a disposer.
   */
  subscribe<Name extends MutationName>(
    name: Name,
    listener: (subject: Subject<Name>, value: Value<Name>, state: MutationState) => void,
  ): () => void {
    const listeners = this.listeners.get(name) ?? new Set();
    this.listeners.set(name, listeners.add(listener as Listener));
    for (const mutation of this.pending.all) {
      if (mutation.name === name) (listener as Listener)(mutation.subject, mutation.value, 'pending');
    }
    return () => listeners.delete(listener as Listener);
  }

  /**
   * Calls back when the server has confirmed or refused a change. Use this to reload data that the server
   * derives from the change. Returns a disposer.
   */
  onSettled<Name extends MutationName>(
    name: Name,
    callback: (subject: Subject<Name>, value: Value<Name>) => unknown,
  ): () => void {
    return this.subscribe(name, (subject, value, state) => {
      if (state !== 'pending') callback(subject, value);
    });
  }

  /**
   * Calls back after the server has refused a change and the previous value has been restored. Returns a
   * disposer.
   */
  onRefused<Name extends MutationName>(
    name: Name,
    callback: (subject: Subject<Name>) => unknown,
  ): () => void {
    return this.subscribe(name, (subject, _value, state) => {
      if (state === 'refused') callback(subject);
    });
  }

  /**
   * Sends pending changes now, either all or those of the given kinds. Resolves when the server has answered
   * or can't be reached.
   */
  async flush(...kinds: MutationName[]): Promise<void> {
    const matching = this.pending.all.filter(({ name }) => kinds.length === 0 || kinds.includes(name));
    await Promise.all(matching.map((mutation) => this.send(keyOf(mutation))));
  }

  /**
   * Sends pending changes when the user logs out. Changes that can't be sent now, and changes that are made
   * while the pages are closing, are sent after the account's next login.
   */
  end(): Promise<void> {
    return this.flush();
  }

  private send(key: string): Promise<void> {
    const mutation = this.pending.get(key);
    if (!mutation || this.signal.aborted) return Promise.resolve();
    clearTimeout(mutation.timer);
    mutation.timer = undefined;
    const send = () => this.sendLatest(key);
    const sequence = sequenceOf(mutation);
    const sending = (this.inFlight.get(sequence) ?? Promise.resolve()).then(send, send);
    this.inFlight.set(sequence, sending);
    return sending;
  }

  /**
   * Sends a pending change. If the user changes the value again before the server answers, sends the new
   * value as well.
   */
  private async sendLatest(key: string): Promise<void> {
    let mutation = this.pending.get(key);
    while (mutation && !mutation.timer) {
      const outcome = await this.execute(mutation);
      if (outcome === 'unanswered') return void this.backoff.retry(() => this.flush());
      this.backoff.reset();
      const latest = this.pending.get(key)!;
      latest.unconfirmedValues = undefined;
      if (outcome === 'confirmed') latest.confirmedValue = mutation.value;
      if (latest === mutation) return this.settle(mutation, outcome);
      mutation = latest;
    }
  }

  private settle(mutation: PendingMutation, outcome: 'confirmed' | 'refused'): void {
    this.pending.remove(mutation);
    const value = mutation.confirmedValue;
    this.settledValues.set(keyOf(mutation), { value, settledAt: nextTimestamp() });
    // After a logout, the change must not be stored, because the account's data is removed from the phone.
    if (outcome === 'confirmed' && !this.signal.aborted) this.confirmed.add(mutation);
    this.notify(mutation, value, outcome);
  }

  private async execute(mutation: PendingMutation): Promise<'confirmed' | 'refused' | 'unanswered'> {
    const { value, confirmedValue, createdAt, unconfirmedValues } = mutation;
    const unconfirmed = unconfirmedValues && { confirmedValue, unconfirmedValues };
    const isUndone = value === confirmedValue && !unconfirmed;
    if (isUndone) return 'confirmed';
    const isExpired = Date.now() - createdAt > MUTATION_MAX_AGE_MS && !isSafetyCritical(mutation);
    if (isExpired) return 'refused';
    try {
      const remoteValue = unconfirmed && (await findConflict(mutation, unconfirmed));
      // The user may have changed the value again in the meantime.
      const latest = this.pending.get(keyOf(mutation))!;
      if (remoteValue !== undefined) {
        latest.confirmedValue = remoteValue;
        return 'refused';
      }
      latest.unconfirmedValues = [...new Set(unconfirmedValues).add(value)];
      const isAccepted = await sendMutation(mutation, unconfirmed);
      return isAccepted ? 'confirmed' : 'refused';
    } catch (error) {
      if (error instanceof ConnectError) return 'unanswered';
      this.reportError(error);
      return 'refused';
    }
  }

  private notify({ name, subject }: Mutation, value: unknown, state: MutationState): void {
    for (const listener of this.listeners.get(name) ?? []) listener(subject, value, state);
  }
}

/**
 * Keeps the earlier value. If the values are objects, such as profiles, also keeps the fields that only the
 * later object has.
 */
const mergeConfirmedValues = (earlier: unknown, later: unknown): unknown =>
  typeof earlier === 'object' ? { ...(later as object), ...earlier } : earlier;

/**
 * Mutations of the same sequence are sent one after the other. Otherwise, a user who was followed and then
 * blocked could end up followed.
 *
 * All album photos share a sequence, because the server can only replace the whole album.
 */
const sequenceOf = ({ name, subject }: Mutation) => (name === 'albumPhoto' ? name : subject);

export const mutationQueueOf = sessionScoped((services, signal) => {
  const { currentUser, reportError } = services;
  return new MutationQueue(
    persistedValueAt(services, currentUser.unsentKey('choices'), []),
    persistedValueAt(services, currentUser.userKey('_answered_choices'), []),
    reportError,
    signal,
  );
});
