import { ConnectError } from '@connectrpc/connect';
import { Backoff } from '@/api/client/untilReachable';
import { sessionScoped } from '../session/sessionScoped';
import { type PersistedValue, persistedValueAt } from '../stores/PersistedValue';
import { type ConfirmedMutation, ConfirmedMutations, MUTATION_MAX_AGE_MS } from './ConfirmedMutations';
import { findConflict } from './conflicts';
import { isSafetyCritical } from './isSafetyCritical';
import { FROM_CACHE, nextTimestamp } from './logicalClock';
import { type MutationName, mutations, type Subject, scopeOf, type Value } from './mutations';

interface Mutation {
  readonly name: MutationName;
  readonly subject: unknown;
  readonly value: unknown;
  /** In ms since 1970. */
  readonly createdAt: number;
  /** What the server said last, and what shows again when it refuses. */
  confirmedValue: unknown;
  /** All that it may have heard without an answer coming back. */
  unconfirmedValues?: readonly unknown[];
  /** The user may still change his mind. */
  timer?: ReturnType<typeof setTimeout>;
}

type Listener = (subject: unknown, value: unknown, isRolledBack?: boolean) => void;

/** Debounces choices: so long the user must leave a control alone before his is told. */
export const MUTATION_DEBOUNCE_MS = 2000;

/** In ms. */
const WRITE_DELAY = 100;

/** Newer than what an earlier run kept of the server's answers, older than any answer to this one. */
const LAST_RUN = FROM_CACHE + 0.5;

type StoredMutation = [
  name: MutationName,
  subject: unknown,
  value: unknown,
  confirmedValue: unknown,
  createdAt?: number,
  unconfirmedValues?: readonly unknown[],
];

const noStorage = { initialValue: [], save() {} };

/**
 * Optimistic updates: what the user has chosen and the server must still hear. There is one choice for each subject, the
 * latest. It is written down before it shows, and told until the server answers, also in a later run of the app.
 */
export class MutationQueue {
  private readonly pending = new Map<string, Mutation>();
  /** By subject: whoever was followed and then blocked must not end up followed. */
  private readonly inFlight = new Map<unknown, Promise<void>>();
  /** What held last, and since when. While the server hasn't answered, nothing it says is newer. */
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
      this.localValues.set(keyOf(name, subject), { value, since: LAST_RUN });
    for (const [
      name,
      subject,
      value,
      confirmedValue,
      createdAt = Date.now(),
      unconfirmedValues,
    ] of pendingStorage.initialValue) {
      // An older app doesn't know what a newer one wrote. What was undefined is null by now.
      if (Object.hasOwn(mutations, name))
        this.put({
          name,
          subject,
          value,
          confirmedValue: confirmedValue ?? undefined,
          createdAt,
          unconfirmedValues: unconfirmedValues ?? [value],
        });
    }
  }

  /**
   * The user has chosen. `previousValue` is what he saw until then; with a delay, a burst of taps costs one call, and none
   * when it ends where it began, unless it protects him: then it goes out at once. False when the server refuses: the
   * user has been told why, and sees what was before.
   */
  async mutate<Name extends MutationName>(
    name: Name,
    subject: Subject<Name>,
    value: Value<Name>,
    previousValue: Value<Name> | undefined,
    delay = 0,
  ): Promise<boolean> {
    const key = keyOf(name, subject);
    const last = this.pending.get(key);
    clearTimeout(last?.timer);
    const changes = { name, subject, value, createdAt: Date.now(), timer: undefined };
    const mutation: Mutation = {
      ...last,
      ...changes,
      confirmedValue: last ? mergeConfirmedValues(last.confirmedValue, previousValue) : previousValue,
    };
    const isDebounced = delay > 0 && !isSafetyCritical(name, value, subject);
    if (isDebounced) mutation.timer = setTimeout(() => void this.send(key), delay);
    this.put(mutation);
    this.save(mutation);
    this.notify(mutation, value);
    if (!isDebounced) await this.send(key);
    return this.localValues.get(key)?.value === value;
  }

  /** What holds when a reply says this: the user may have chosen otherwise since it was asked for. */
  reconcile<Name extends MutationName, ServerValue>(
    name: Name,
    subject: Subject<Name>,
    serverValue: ServerValue,
    requestedAt: number,
  ) {
    const localValue = this.localValues.get(keyOf(name, subject));
    return localValue && localValue.since > requestedAt ? (localValue.value as Value<Name>) : serverValue;
  }

  /** What was chosen as long as the server hasn't answered. */
  pendingValue<Name extends MutationName>(name: Name, subject: Subject<Name>): Value<Name> | undefined {
    return this.pending.get(keyOf(name, subject))?.value as Value<Name> | undefined;
  }

  /** Shows each choice as it is made, what was before when the server refuses, and now what an earlier run left. */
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

  /** Runs whenever the server has taken or refused such a choice: only then it tells what follows from it. */
  onSettled<Name extends MutationName>(
    name: Name,
    callback: (subject: Subject<Name>, value: Value<Name>) => unknown,
  ): () => void {
    return this.subscribe(name, (subject, value) => {
      if (!this.pending.has(keyOf(name, subject))) callback(subject, value);
    });
  }

  /** Tells at once what is open, of some kinds or all. Done when the server has answered, or can't be reached. */
  async flush(...kinds: MutationName[]): Promise<void> {
    const matching = [...this.pending].filter(([, { name }]) => kinds.length === 0 || kinds.includes(name));
    await Promise.all(matching.map(([key]) => this.send(key)));
  }

  /** What can't be told any more, and what closing pages still choose, waits for the account to return. */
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

  private async sendLatest(key: string): Promise<void> {
    for (
      let mutation = this.pending.get(key);
      mutation && !mutation.timer;
      mutation = this.pending.get(key)
    ) {
      const isAccepted = await this.execute(mutation);
      if (isAccepted === undefined) return this.scheduleRetry();
      this.backoff.reset();
      const latest = this.pending.get(key)!;
      latest.unconfirmedValues = undefined;
      if (isAccepted) latest.confirmedValue = mutation.value;
      if (latest !== mutation) continue;
      this.pending.delete(key);
      this.save(mutation);
      // Who has left leaves no trace.
      if (isAccepted && !this.signal.aborted) this.confirmed.add(confirmedMutationOf(mutation));
      this.notify(mutation, mutation.confirmedValue);
    }
  }

  /** Undefined when nobody knows whether the server has heard it. */
  private async execute(mutation: Mutation): Promise<boolean | undefined> {
    const { name, subject, value, confirmedValue, createdAt, unconfirmedValues } = mutation;
    const unconfirmed = unconfirmedValues && { confirmedValue, unconfirmedValues };
    if (value === confirmedValue && !unconfirmed) return true;
    if (Date.now() - createdAt > MUTATION_MAX_AGE_MS && !isSafetyCritical(name, value, subject)) return false;
    try {
      const conflict = unconfirmed && (await findConflict(mutation, unconfirmed));
      // The user may have chosen anew meanwhile.
      const latest = this.pending.get(keyOf(name, subject))!;
      if (conflict !== undefined) {
        latest.confirmedValue = conflict;
        return false;
      }
      latest.unconfirmedValues = [...new Set(unconfirmedValues).add(value)];
      return await mutations[name](subject as never, value as never, unconfirmed);
    } catch (error) {
      if (error instanceof ConnectError) return undefined;
      this.reportError(error);
      return false;
    }
  }

  private scheduleRetry(): void {
    if (!this.signal.aborted) void this.backoff.retry(() => this.flush());
  }

  private put(mutation: Mutation): void {
    const key = keyOf(mutation.name, mutation.subject);
    // The latest goes out last.
    this.pending.delete(key);
    this.pending.set(key, mutation);
    this.localValues.set(key, { value: mutation.value, since: Number.POSITIVE_INFINITY });
  }

  private notify({ name, subject, value: newValue }: Mutation, value: unknown): void {
    const key = keyOf(name, subject);
    if (!this.pending.has(key)) this.localValues.set(key, { value, since: nextTimestamp() });
    for (const listener of this.listeners.get(name) ?? []) listener(subject, value, value !== newValue);
  }

  /** A thousand chats may be read at once: those after the first are written down together, a moment later. */
  private save({ name }: Mutation): void {
    if (name === 'read' && this.writeTimer) return;
    this.write();
    if (name === 'read') this.writeTimer = setTimeout(() => this.write(), WRITE_DELAY);
  }

  private write(): void {
    clearTimeout(this.writeTimer);
    this.writeTimer = undefined;
    this.pendingStorage.save([...this.pending.values()].map(storedMutationOf));
  }
}

/** The later of two choices may say more, as of a profile. */
const mergeConfirmedValues = (earlier: unknown, later: unknown): unknown =>
  typeof earlier === 'object' ? { ...(later as object), ...earlier } : earlier;

const storedMutationOf = ({
  name,
  subject,
  value,
  confirmedValue,
  createdAt,
  unconfirmedValues,
}: Mutation): StoredMutation => {
  return [name, subject, value, confirmedValue, createdAt, unconfirmedValues];
};

const confirmedMutationOf = ({ name, subject, value, createdAt }: Mutation): ConfirmedMutation => [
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
