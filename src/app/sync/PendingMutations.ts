import type { PersistedValue } from '../stores/PersistedValue';
import { type Mutation, type MutationName, mutations } from './mutations';

/** A mutation that the server hasn't confirmed yet. */
export interface PendingMutation extends Mutation {
  /** Unix time in milliseconds. */
  readonly createdAt: number;
  /** The server's last known value, which is shown again if the server refuses the change. */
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

/** Identifies the value that a mutation changes. There is at most one pending mutation for each key. */
export const keyOf = ({ name, subject }: Pick<Mutation, 'name' | 'subject'>) => `${name} ${subject}`;

/** The pending mutations in the order in which they are sent. They are stored on the phone. */
export class PendingMutations {
  private readonly mutations = new Map<string, PendingMutation>();
  private writeTimer?: ReturnType<typeof setTimeout>;

  constructor(private readonly storage: PersistedValue<StoredMutation[]>) {
    for (const mutation of storage.initialValue.filter(isKnown).map(restoreMutation))
      this.mutations.set(keyOf(mutation), mutation);
  }

  get all(): readonly PendingMutation[] {
    return [...this.mutations.values()];
  }

  get(key: string): PendingMutation | undefined {
    return this.mutations.get(key);
  }

  /** Adds a mutation at the end. It replaces an earlier one with the same key. */
  put(mutation: PendingMutation): void {
    this.mutations.delete(keyOf(mutation));
    this.mutations.set(keyOf(mutation), mutation);
    this.save(mutation);
  }

  remove(mutation: PendingMutation): void {
    this.mutations.delete(keyOf(mutation));
    this.save(mutation);
  }

  /**
   * Hundreds of chats can be marked as read at once, so only the first of these changes is stored
   * immediately, and the others together a moment later.
   */
  private save({ name }: PendingMutation): void {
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

const toStored = (mutation: PendingMutation): StoredMutation => {
  const { name, subject, value, confirmedValue, createdAt, unconfirmedValues } = mutation;
  return [name, subject, value, confirmedValue, createdAt, unconfirmedValues];
};

/** A newer version of the app may have stored mutations that this one doesn't know. */
const isKnown = ([name]: StoredMutation) => Object.hasOwn(mutations, name);

function restoreMutation(stored: StoredMutation): PendingMutation {
  const [name, subject, value, confirmedValue, createdAt = Date.now(), unconfirmedValues] = stored;
  return {
    name,
    subject,
    value,
    // JSON stores undefined as null.
    confirmedValue: confirmedValue ?? undefined,
    createdAt,
    // The app may have been closed while it was sending the value.
    unconfirmedValues: unconfirmedValues ?? [value],
  };
}
