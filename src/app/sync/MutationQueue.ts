import { ConnectError } from '@connectrpc/connect';
import { Backoff } from '@/api/client/Backoff';
import { sessionScoped } from '../session/sessionScoped';
import { type PersistedValue, persistedValueAt } from '../stores/PersistedValue';
import { ConfirmedMutations, MUTATION_MAX_AGE_MS, type StoredConfirmedMutation } from './ConfirmedMutations';
import { findConflict } from './conflicts';
import { isSafetyCritical } from './isSafetyCritical';
import { FROM_CACHE, nextTimestamp } from './logicalClock';
import { type Mutation, type MutationName, type Subject, sendMutation, type Value } from './mutations';
import {
  type PendingMutation,
  restorePendingMutations,
  type StoredMutation,
  storePendingMutation,
} from './PendingMutation';

type Listener = (subject: unknown, value: unknown, isRolledBack?: boolean) => void;

interface Change<Of> {
  /** The previous value, undefined if it isn't known. */
  from?: Of;
  to: Of;
  debounceMs?: number;
}

/** A change is sent once the user hasn't changed the value again for this long. */
export const MUTATION_DEBOUNCE_MS = 2000;

const WRITE_DELAY_MS = 100;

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
  private readonly pending = new Map<string, PendingMutation>();
  /** The last request of each sequence (see `sequenceOf`). */
  private readonly inFlight = new Map<unknown, Promise<void>>();
  /**
   * The latest value of each subject and the logical time at which the server has confirmed it. The time of a
   * pending value is infinite, because the value is newer than any reply.
   */
  private readonly localValues = new Map<string, { value: unknown; confirmedAt: number }>();
  private readonly confirmed: ConfirmedMutations;
  private readonly listeners = new Map<MutationName, Set<Listener>>();
  private writeTimer?: ReturnType<typeof setTimeout>;
  private readonly backoff = new Backoff();

  constructor(
    private readonly pendingStorage: PersistedValue<StoredMutation[]> = noStorage,
    confirmedStorage: PersistedValue<StoredConfirmedMutation[]> = noStorage,
    private readonly reportError: (error: unknown) => void = () => {},
    private readonly signal = new AbortController().signal,
  ) {
    this.confirmed = new ConfirmedMutations(confirmedStorage);
    for (const { name, subject, value } of this.confirmed.all)
      this.localValues.set(keyOf(name, subject), { value, confirmedAt: PREVIOUS_RUN });
    for (const mutation of restorePendingMutations(pendingStorage.initialValue)) this.put(mutation);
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
    const isDebounced = debounceMs > 0 && !isSafetyCritical(mutation);
    if (isDebounced) mutation.timer = setTimeout(() => void this.send(key), debounceMs);
    this.put(mutation);
    this.save(mutation);
    this.notify(mutation, value);
    if (!isDebounced) await this.send(key);
    return this.localValues.get(key)?.value === value;
  }

  /**
   * Returns the value to show when a response contains `serverValue`: the user's own value if they have
   * changed it since the request was sent, otherwise the server's value.
   */
  reconcile<Name extends MutationName, ServerValue>(
    name: Name,
    subject: Subject<Name>,
    serverValue: ServerValue,
    requestedAt: number,
  ) {
    const localValue = this.localValues.get(keyOf(name, subject));
    const isNewer = localValue !== undefined && localValue.confirmedAt > requestedAt;
    return isNewer ? (localValue.value as Value<Name>) : serverValue;
  }

  pendingValue<Name extends MutationName>(name: Name, subject: Subject<Name>): Value<Name> | undefined {
    return this.pending.get(keyOf(name, subject))?.value as Value<Name> | undefined;
  }

  /**
   * Calls the listener when the user changes a value, and again when the server accepts or refuses the
   * change. After a refusal, the listener receives the previous value. Changes that are already pending are
   * passed on immediately. Returns a disposer.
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
   * Calls back when the server has accepted or refused a change. Use this to reload data that the server
   * derives from the change. Returns a disposer.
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
   * Calls back after the server has refused a change and the previous value has been restored. Returns a
   * disposer.
   */
  onRefused<Name extends MutationName>(
    name: Name,
    callback: (subject: Subject<Name>) => unknown,
  ): () => void {
    return this.subscribe(name, (subject, _value, isRolledBack) => {
      if (isRolledBack) callback(subject);
    });
  }

  /**
   * Sends pending changes now, either all or those of the given
   * kinds. Resolves when the server has answered or can't be reached.
   */
  async flush(...kinds: MutationName[]): Promise<void> {
    const matching = [...this.pending].filter(([, { name }]) => kinds.length === 0 || kinds.includes(name));
    await Promise.all(matching.map(([key]) => this.send(key)));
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
    // After a logout, the change must not be stored, because the account's data is removed from the phone.
    if (outcome === 'confirmed' && !this.signal.aborted) this.confirmed.add(mutation);
    this.notify(mutation, mutation.confirmedValue);
  }

  private async execute(mutation: PendingMutation): Promise<'confirmed' | 'refused' | 'unanswered'> {
    const { name, subject, value, confirmedValue, createdAt, unconfirmedValues } = mutation;
    const unconfirmed = unconfirmedValues && { confirmedValue, unconfirmedValues };
    const isUndone = value === confirmedValue && !unconfirmed;
    if (isUndone) return 'confirmed';
    const isExpired = Date.now() - createdAt > MUTATION_MAX_AGE_MS && !isSafetyCritical(mutation);
    if (isExpired) return 'refused';
    try {
      const remoteValue = unconfirmed && (await findConflict(mutation, unconfirmed));
      // The user may have changed the value again in the meantime.
      const latest = this.pending.get(keyOf(name, subject))!;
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

  private scheduleRetry(): void {
    if (!this.signal.aborted) void this.backoff.retry(() => this.flush());
  }

  private put(mutation: PendingMutation): void {
    const key = keyOf(mutation.name, mutation.subject);
    // Moves the mutation to the end of the map, because pending mutations are sent in the map's order.
    this.pending.delete(key);
    this.pending.set(key, mutation);
    this.localValues.set(key, { value: mutation.value, confirmedAt: Number.POSITIVE_INFINITY });
  }

  /** Passes the value to the listeners. If the mutation is rolled back, `value` is the previous one. */
  private notify(mutation: PendingMutation, value: unknown): void {
    const { name, subject } = mutation;
    const key = keyOf(name, subject);
    if (!this.pending.has(key)) this.localValues.set(key, { value, confirmedAt: nextTimestamp() });
    const isRolledBack = value !== mutation.value;
    for (const listener of this.listeners.get(name) ?? []) listener(subject, value, isRolledBack);
  }

  /**
   * Stores the pending changes. Hundreds of chats can be marked as read at once, so only the first of these
   * changes is stored immediately, and the others together a moment later.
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
