import type { PersistedValue } from '../stores/PersistedValue';
import { FROM_CACHE, nextTimestamp } from './logicalClock';
import { keyOf, type Mutation, type MutationName } from './mutations';

export type StoredConfirmedMutation = [
  name: MutationName,
  subject: unknown,
  value: unknown,
  createdAt: number,
];

/** Changes expire after this time, because other devices may have changed the same values since. */
export const MUTATION_MAX_AGE_MS = 3 * 24 * 60 * 60 * 1000;

const MAX_STORED = 200;

/**
 * The logical time of mutations that were confirmed before the app was restarted. It is later than cached
 * replies and earlier than all new requests.
 */
const PREVIOUS_RUN = FROM_CACHE + 0.5;

/**
 * The values that the server has confirmed, and those that were restored after it refused a mutation. Confirmed
 * mutations are stored on the phone, because after a restart, cached replies may still contain older values.
 */
export class SettledValues {
  /** `settledAt` is the logical time of the server's answer. */
  private readonly values = new Map<string, { value: unknown; settledAt: number }>();
  /** The mutations that the server has confirmed recently, newest last. */
  private confirmed: readonly Mutation[];

  constructor(private readonly storage: PersistedValue<StoredConfirmedMutation[]>) {
    this.confirmed = storage.initialValue
      .map(([name, subject, value, createdAt]) => ({ name, subject, value, createdAt }))
      .filter(({ createdAt }) => Date.now() - createdAt <= MUTATION_MAX_AGE_MS);
    for (const mutation of this.confirmed)
      this.values.set(keyOf(mutation), { value: mutation.value, settledAt: PREVIOUS_RUN });
  }

  /** Returns the value if the server's answer arrived after the time `since`. */
  find(key: string, { since }: { since: number }): unknown {
    const settled = this.values.get(key);
    return settled && settled.settledAt > since ? settled.value : undefined;
  }

  add(key: string, value: unknown): void {
    this.values.set(key, { value, settledAt: nextTimestamp() });
  }

  /** Stores a confirmed mutation, so that its value is still known after a restart. */
  store(mutation: Mutation): void {
    const { name, subject } = mutation;
    // Mutations with a string id change chats or settings, whose current state is already stored elsewhere.
    if (typeof subject === 'string' && name !== 'albumPhoto') return;
    const others = this.confirmed
      .filter((earlier) => earlier.name !== name || earlier.subject !== subject)
      .map((earlier) => withoutInvalidField(earlier, mutation));
    this.confirmed = [...others, mutation].slice(-MAX_STORED);
    this.storage.save(this.confirmed.map(toStored));
  }
}

const toStored = ({ name, subject, value, createdAt }: Mutation): StoredConfirmedMutation => [
  name,
  subject,
  value,
  createdAt,
];

/**
 * Mutations that make a field of an earlier mutation invalid: blocking a user also ends following them, and a
 * new background replaces the one that was saved with the profile.
 */
const invalidatedFields: {
  readonly [Name in MutationName]?: { readonly earlierName: MutationName; readonly field: string };
} = {
  block: { earlierName: 'follow', field: 'isFollowing' },
  background: { earlierName: 'profile', field: 'backgroundImage' },
};

/** Returns the earlier mutation without the field that the newer one has made invalid. */
function withoutInvalidField(earlier: Mutation, newer: Mutation): Mutation {
  const invalidated = invalidatedFields[newer.name];
  if (earlier.name !== invalidated?.earlierName || earlier.subject !== newer.subject) return earlier;
  const { [invalidated.field]: _, ...value } = earlier.value as Record<string, unknown>;
  return { ...earlier, value };
}
