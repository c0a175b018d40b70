import type { PersistedValue } from '../stores/PersistedValue';
import { keyOf, type Mutation, type MutationName, mutations } from './mutations';

/** A value that the user has changed, until the server has confirmed or refused the latest mutation. */
export interface PendingChange {
  /** If the user changes the value again, the new mutation replaces this one. */
  mutation: Mutation;
  /** The server's last known value, which is shown again if the server refuses the mutation. */
  confirmedValue: unknown;
  /** All values that the phone has sent without getting an answer. The server may have received them. */
  unconfirmedValues?: readonly unknown[];
  /** Set while the change is debounced. */
  timer?: ReturnType<typeof setTimeout>;
}

export type StoredMutation = [
  name: MutationName,
  subject: unknown,
  value: unknown,
  confirmedValue: unknown,
  createdAt?: number,
  unconfirmedValues?: readonly unknown[],
];

const WRITE_DELAY_MS = 100;

/** The pending changes in the order in which they are sent. They are stored on the phone. */
export class PendingChanges {
  private readonly changes = new Map<string, PendingChange>();
  private writeTimer?: ReturnType<typeof setTimeout>;

  constructor(private readonly storage: PersistedValue<StoredMutation[]>) {
    for (const change of storage.initialValue.filter(isKnown).map(restoreChange))
      this.changes.set(keyOf(change.mutation), change);
  }

  get all(): readonly PendingChange[] {
    return [...this.changes.values()];
  }

  get(key: string): PendingChange | undefined {
    return this.changes.get(key);
  }

  /** Returns false if the change was settled since the caller got this object. */
  has(change: PendingChange): boolean {
    return this.get(keyOf(change.mutation)) === change;
  }

  /**
   * Adds a mutation at the end. If the value already has a pending change, updates that change.
   * `previousValue` is undefined if it isn't known.
   */
  put(mutation: Mutation, previousValue: unknown): PendingChange {
    const key = keyOf(mutation);
    const earlier = this.get(key);
    const change: PendingChange = earlier
      ? Object.assign(earlier, {
          mutation,
          confirmedValue: mergeConfirmedValues(earlier.confirmedValue, previousValue),
        })
      : { mutation, confirmedValue: previousValue };
    this.changes.delete(key);
    this.changes.set(key, change);
    this.save(mutation);
    return change;
  }

  remove({ mutation }: PendingChange): void {
    this.changes.delete(keyOf(mutation));
    this.save(mutation);
  }

  /**
   * Hundreds of chats can be marked as read at once, so only the first of these changes is stored
   * immediately, and the others together a moment later.
   */
  private save({ name }: Mutation): void {
    if (name === 'read' && this.writeTimer) return;
    this.write();
    if (name === 'read') this.writeTimer = setTimeout(() => this.write(), WRITE_DELAY_MS);
  }

  private write(): void {
    clearTimeout(this.writeTimer);
    this.writeTimer = undefined;
    this.storage.save(this.all.map(toStored));
  }
}

/**
 * Keeps the earlier value. If the values are objects, such as profiles, also keeps the fields that only the
 * later object has.
 */
const mergeConfirmedValues = (earlier: unknown, later: unknown): unknown =>
  typeof earlier === 'object' ? { ...(later as object), ...earlier } : earlier;

const toStored = ({ mutation, confirmedValue, unconfirmedValues }: PendingChange): StoredMutation => {
  const { name, subject, value, createdAt } = mutation;
  return [name, subject, value, confirmedValue, createdAt, unconfirmedValues];
};

/** A newer version of the app may have stored mutations that this one doesn't know. */
const isKnown = ([name]: StoredMutation) => Object.hasOwn(mutations, name);

function restoreChange(stored: StoredMutation): PendingChange {
  const [name, subject, value, confirmedValue, createdAt = Date.now(), unconfirmedValues] = stored;
  return {
    mutation: { name, subject, value, createdAt },
    // JSON stores undefined as null.
    confirmedValue: confirmedValue ?? undefined,
    // The app may have been closed while it was sending the value.
    unconfirmedValues: unconfirmedValues ?? [value],
  };
}
