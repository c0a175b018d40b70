import { sessionScoped } from '../session/sessionScoped';
import { type PersistedValue, persistedValueAt } from '../stores/PersistedValue';
import { isSafetyCritical } from './isSafetyCritical';
import { FROM_CACHE } from './logicalClock';
import { MutationSender, type Outcome } from './MutationSender';
import { keyOf, type Mutation, type MutationName, type Subject, type Value } from './mutations';
import { type PendingChange, PendingChanges, type StoredMutation } from './PendingChanges';
import { SettledValues, type StoredConfirmedMutation } from './SettledValues';

/** If the server refuses a change, the previous value is shown again. */
export type MutationState = 'pending' | Outcome;

type Listener = (subject: unknown, value: unknown, state: MutationState) => void;

interface MutateOptions<Of> {
  /** The previous value, undefined if it isn't known. */
  from?: Of;
  to: Of;
  debounceMs?: number;
}

/** A change is sent once the user hasn't changed the value again for this long. */
export const MUTATION_DEBOUNCE_MS = 2000;

const noStorage = { initialValue: [], save() {} };

/**
 * Shows the user's changes immediately and sends them to the server (optimistic updates). Pending changes are
 * stored on the phone and retried until the server answers, even after a restart of the app. If the user
 * changes a value again, only the latest change stays pending.
 */
export class MutationQueue {
  private readonly pending: PendingChanges;
  private readonly settled: SettledValues;
  private readonly sender: MutationSender;
  private readonly listeners = new Map<MutationName, Set<Listener>>();

  constructor(
    pendingStorage: PersistedValue<StoredMutation[]> = noStorage,
    confirmedStorage: PersistedValue<StoredConfirmedMutation[]> = noStorage,
    reportError: (error: unknown) => void = () => {},
    private readonly signal = new AbortController().signal,
  ) {
    this.pending = new PendingChanges(pendingStorage);
    this.settled = new SettledValues(confirmedStorage);
    const settle = (change: PendingChange, outcome: Outcome) => this.settle(change, outcome);
    this.sender = new MutationSender(this.pending, settle, reportError, signal);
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
    { from: previousValue, to: value, debounceMs = 0 }: MutateOptions<Value<Name>>,
  ): Promise<boolean> {
    const mutation = { name, subject, value, createdAt: Date.now() };
    const change = this.pending.put(mutation, previousValue);
    this.notify(mutation, value, 'pending');
    if (debounceMs > 0 && !isSafetyCritical(mutation)) this.sender.debounce(change, debounceMs);
    else await this.sender.send(change);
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
    const settled = this.settled.find(keyOf({ name, subject }), { since }) as Value<Name> | undefined;
    return this.pendingValue(name, subject) ?? settled;
  }

  /** Returns the user's own value while the server hasn't confirmed or refused it. */
  pendingValue<Name extends MutationName>(name: Name, subject: Subject<Name>): Value<Name> | undefined {
    return this.pending.get(keyOf({ name, subject }))?.mutation.value as Value<Name> | undefined;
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
    for (const { mutation } of this.pending.all) {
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
  flush(...kinds: MutationName[]): Promise<void> {
    return this.sender.flush(kinds);
  }

  /**
   * Sends pending changes when the user logs out. Changes that can't be sent now, and changes that are made
   * while the pages are closing, are sent after the account's next login.
   */
  end(): Promise<void> {
    return this.flush();
  }

  private settle(change: PendingChange, outcome: Outcome): void {
    const { mutation, confirmedValue } = change;
    this.pending.remove(change);
    this.settled.add(keyOf(mutation), confirmedValue);
    // After a logout, the change must not be stored, because the account's data is removed from the phone.
    if (outcome === 'confirmed' && !this.signal.aborted) this.settled.store(mutation);
    this.notify(mutation, confirmedValue, outcome);
  }

  private notify({ name, subject }: Mutation, value: unknown, state: MutationState): void {
    for (const listener of this.listeners.get(name) ?? []) listener(subject, value, state);
  }
}

export const mutationQueueOf = sessionScoped((services, signal) => {
  const { currentUser, reportError } = services;
  return new MutationQueue(
    persistedValueAt(services, currentUser.unsentKey('choices'), []),
    persistedValueAt(services, currentUser.userKey('_answered_choices'), []),
    reportError,
    signal,
  );
});
