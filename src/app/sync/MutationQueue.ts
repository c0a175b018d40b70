import { ConnectError } from '@connectrpc/connect';
import { Backoff } from '@/api/client/untilReachable';
import { sessionScoped } from '../session/sessionScoped';
import { type PersistedValue, persistedValueAt } from '../stores/PersistedValue';
import { type ConfirmedMutation, ConfirmedMutations, MUTATION_MAX_AGE_MS } from './ConfirmedMutations';
import { findConflict } from './conflicts';
import { isSafetyCritical } from './isSafetyCritical';
import { FROM_CACHE, nextTimestamp } from './logicalClock';
import { type MutationName, mutations, type Subject, scopeOf, type Value } from './mutations';
import {
  type PendingMutation,
  restorePendingMutations,
  type StoredMutation,
  storePendingMutation,
} from './PendingMutation';

type Listener = (subject: unknown, value: unknown, isRolledBack?: boolean) => void;

/** How long the user must leave a control alone before the change is sent. */
export const MUTATION_DEBOUNCE_MS = 2000;

const WRITE_DELAY_MS = 100;

/** Newer than cached replies, older than all requests of this run. */
const PREVIOUS_RUN = FROM_CACHE + 0.5;

const noStorage = { initialValue: [], save() {} };

/**
 * Shows the user's changes immediately and sends them to the server (optimistic updates). There is at most one
 * pending change of a kind per subject, the latest. It is stored before it is shown, and retried until the server
 * answers, even after a restart of the app.
 */
export class MutationQueue {
  private readonly pending = new Map<string, PendingMutation>();
  /**
   * The last request by scope. Requests of one scope are sent one after the other: a user who was followed and then
   * blocked must not end up followed.
   */
  private readonly inFlight = new Map<unknown, Promise<void>>();
  /**
   * The latest value of each subject and the logical time of its confirmation. Pending values are newer than any
   * reply.
   */
  private readonly localValues = new Map<string, { value: unknown; since: number }>();
  private readonly confirmed: ConfirmedMutations;
  private readonly listeners = new Map<MutationName, Set<Listener>>();
  private writeTimer?: ReturnType<typeof setTimeout>;
  private readonly backoff = new Backoff();

  constructor(
    private readonly pendingStorage: PersistedValue<StoredMutation[]> = noStorage,
    confirmedStorage: PersistedValue<ConfirmedMutation[]> = noStorage,
    private readonly reportError: (error: unknown) => void = () => {},
    private readonly signal = new AbortController().signal,
  ) {
    this.confirmed = new ConfirmedMutations(confirmedStorage);
    for (const [name, subject, value] of this.confirmed.all)
      this.localValues.set(keyOf(name, subject), { value, since: PREVIOUS_RUN });
    for (const mutation of restorePendingMutations(pendingStorage.initialValue)) this.put(mutation);
  }

  /**
   * Applies a change by the user. `previousValue` is what the user saw before. With a delay, several quick taps cause
   * one request, or none if the last tap restores the first value. Changes that protect the user are always sent
   * immediately. Resolves with false if the server refuses the change: the user was then told why, and sees the
   * previous value again.
   */
  async mutate<Name extends MutationName>(
    name: Name,
    subject: Subject<Name>,
    value: Value<Name>,
    previousValue: Value<Name> | undefined,
    delay = 0,
  ): Promise<boolean> {
    const key = keyOf(name, subject);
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
    const isDebounced = delay > 0 && !isSafetyCritical(name, value, subject);
    if (isDebounced) mutation.timer = setTimeout(() => void this.send(key), delay);
    this.put(mutation);
    this.save(mutation);
    this.notify(mutation, value);
    if (!isDebounced) await this.send(key);
    return this.localValues.get(key)?.value === value;
  }

  /** The value to show when a response contains `serverValue`: the user's choice if it is newer than the request. */
  reconcile<Name extends MutationName, ServerValue>(
    name: Name,
    subject: Subject<Name>,
    serverValue: ServerValue,
    requestedAt: number,
  ) {
    const localValue = this.localValues.get(keyOf(name, subject));
    return localValue && localValue.since > requestedAt ? (localValue.value as Value<Name>) : serverValue;
  }

  /** The user's choice while the server hasn't answered it, otherwise undefined. */
  pendingValue<Name extends MutationName>(name: Name, subject: Subject<Name>): Value<Name> | undefined {
    return this.pending.get(keyOf(name, subject))?.value as Value<Name> | undefined;
  }

  /**
   * Calls the listener for each new choice, and with the previous value if the server refuses it. Changes that are
   * pending from an earlier run are passed to the listener immediately.
   */
  subscribe<Name extends MutationName>(
    name: Name,
    listener: (subject: Subject<Name>, value: Value<Name>, isRolledBack?: boolean) => void,
  ): () => void {
    const listeners = this.listeners.get(name) ?? new Set();
    this.listeners.set(name, listeners.add(listener as Listener));
    for (const mutation of this.pending.values()) {
      if (mutation.name === name) (listener as Listener)(mutation.subject, mutation.value);
    }
    return () => listeners.delete(listener as Listener);
  }

  /**
   * Runs when the server has accepted or refused a change. Data that the server derives from the change is available
   * only then.
   */
  onSettled<Name extends MutationName>(
    name: Name,
    callback: (subject: Subject<Name>, value: Value<Name>) => unknown,
  ): () => void {
    return this.subscribe(name, (subject, value) => {
      if (!this.pending.has(keyOf(name, subject))) callback(subject, value);
    });
  }

  /**
   * Sends pending changes now, either all or those of the given kinds. Resolves when the server has answered or can't
   * be reached.
   */
  async flush(...kinds: MutationName[]): Promise<void> {
    const matching = [...this.pending].filter(([, { name }]) => kinds.length === 0 || kinds.includes(name));
    await Promise.all(matching.map(([key]) => this.send(key)));
  }

  /**
   * Part of a logout. Changes that can't be sent any more, and those that closing pages still make, are sent after
   * the account's next login.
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
    const scope = scopeOf(mutation.name, mutation.subject);
    const sending = (this.inFlight.get(scope) ?? Promise.resolve()).then(send, send);
    this.inFlight.set(scope, sending);
    return sending;
  }

  /** Sends the latest value of a subject, and sends it again if the user changes it meanwhile. */
  private async sendLatest(key: string): Promise<void> {
    let mutation = this.pending.get(key);
    while (mutation && !mutation.timer) {
      const outcome = await this.execute(mutation);
      if (outcome === 'unanswered') return this.scheduleRetry();
      this.backoff.reset();
      const latest = this.pending.get(key)!;
      latest.unconfirmedValues = undefined;
      if (outcome === 'confirmed') latest.confirmedValue = mutation.value;
      if (latest === mutation) return this.settle(mutation, outcome);
      mutation = latest;
    }
  }

  private settle(mutation: PendingMutation, outcome: 'confirmed' | 'refused'): void {
    this.pending.delete(keyOf(mutation.name, mutation.subject));
    this.save(mutation);
    // After a logout, the phone stores no more history of the account.
    if (outcome === 'confirmed' && !this.signal.aborted) this.confirmed.add(confirmedMutationOf(mutation));
    this.notify(mutation, mutation.confirmedValue);
  }

  private async execute(mutation: PendingMutation): Promise<'confirmed' | 'refused' | 'unanswered'> {
    const { name, subject, value, confirmedValue, createdAt, unconfirmedValues } = mutation;
    const unconfirmed = unconfirmedValues && { confirmedValue, unconfirmedValues };
    // The user has restored the server's value before anything was sent.
    if (value === confirmedValue && !unconfirmed) return 'confirmed';
    if (Date.now() - createdAt > MUTATION_MAX_AGE_MS && !isSafetyCritical(name, value, subject))
      return 'refused';
    try {
      const conflict = unconfirmed && (await findConflict(mutation, unconfirmed));
      // The user may have changed the value again meanwhile.
      const latest = this.pending.get(keyOf(name, subject))!;
      if (conflict !== undefined) {
        latest.confirmedValue = conflict;
        return 'refused';
      }
      latest.unconfirmedValues = [...new Set(unconfirmedValues).add(value)];
      const isAccepted = await mutations[name](subject as never, value as never, unconfirmed);
      return isAccepted ? 'confirmed' : 'refused';
    } catch (error) {
      if (error instanceof ConnectError) return 'unanswered';
      this.reportError(error);
      return 'refused';
    }
  }

  private scheduleRetry(): void {
    if (!this.signal.aborted) void this.backoff.retry(() => this.flush());
  }

  private put(mutation: PendingMutation): void {
    const key = keyOf(mutation.name, mutation.subject);
    // Moves the mutation to the end, because pending ones are sent in this order.
    this.pending.delete(key);
    this.pending.set(key, mutation);
    this.localValues.set(key, { value: mutation.value, since: Number.POSITIVE_INFINITY });
  }

  private notify({ name, subject, value: newValue }: PendingMutation, value: unknown): void {
    const key = keyOf(name, subject);
    if (!this.pending.has(key)) this.localValues.set(key, { value, since: nextTimestamp() });
    for (const listener of this.listeners.get(name) ?? []) listener(subject, value, value !== newValue);
  }

  /**
   * Hundreds of chats can be marked as read at once. The first of them is stored immediately, the others together a
   * moment later.
   */
  private save({ name }: PendingMutation): void {
    if (name === 'read' && this.writeTimer) return;
    this.write();
    if (name === 'read') this.writeTimer = setTimeout(() => this.write(), WRITE_DELAY_MS);
  }

  private write(): void {
    clearTimeout(this.writeTimer);
    this.writeTimer = undefined;
    this.pendingStorage.save([...this.pending.values()].map(storePendingMutation));
  }
}

/** A later change can contain fields that an earlier one didn't, for example of a profile. */
const mergeConfirmedValues = (earlier: unknown, later: unknown): unknown =>
  typeof earlier === 'object' ? { ...(later as object), ...earlier } : earlier;

const confirmedMutationOf = ({ name, subject, value, createdAt }: PendingMutation): ConfirmedMutation => [
  name,
  subject,
  value,
  createdAt,
];

const keyOf = (name: string, subject: unknown) => `${name} ${subject}`;

export const mutationQueueOf = sessionScoped((services, signal) => {
  const { currentUser, reportError } = services;
  return new MutationQueue(
    persistedValueAt(services, currentUser.unsentKey('choices'), []),
    persistedValueAt(services, currentUser.userKey('_answered_choices'), []),
    reportError,
    signal,
  );
});
