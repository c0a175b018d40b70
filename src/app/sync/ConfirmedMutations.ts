import type { PersistedValue } from '../stores/PersistedValue';
import type { Mutation, MutationName } from './mutations';

export interface ConfirmedMutation extends Mutation {
  /** Unix time in milliseconds. */
  readonly createdAt: number;
}

export type StoredConfirmedMutation = [
  name: MutationName,
  subject: unknown,
  value: unknown,
  createdAt: number,
];

/** Changes expire after this time, because other devices may have changed the same values since. */
export const MUTATION_MAX_AGE_MS = 3 * 24 * 60 * 60 * 1000;

const MAX_ENTRIES = 200;

/**
 * The mutations that the server has confirmed recently, newest last. Cached replies may still contain the
 * values from before these mutations.
 */
export class ConfirmedMutations {
  private entries: readonly ConfirmedMutation[];

  constructor(private readonly storage: PersistedValue<StoredConfirmedMutation[]>) {
    this.entries = storage.initialValue
      .map(([name, subject, value, createdAt]) => ({ name, subject, value, createdAt }))
      .filter(({ createdAt }) => Date.now() - createdAt <= MUTATION_MAX_AGE_MS);
  }

  get all(): readonly ConfirmedMutation[] {
    return this.entries;
  }

  add(confirmed: ConfirmedMutation): void {
    const { name, subject } = confirmed;
    // Mutations with a string id change chats or settings, whose current state is already stored elsewhere.
    if (typeof subject === 'string' && name !== 'albumPhoto') return;
    const others = this.entries
      .filter((entry) => entry.name !== name || entry.subject !== subject)
      .map((entry) => withoutInvalidField(entry, confirmed));
    this.entries = [...others, confirmed].slice(-MAX_ENTRIES);
    this.storage.save(this.entries.map(toStored));
  }
}

const toStored = ({ name, subject, value, createdAt }: ConfirmedMutation): StoredConfirmedMutation => [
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
function withoutInvalidField(earlier: ConfirmedMutation, newer: ConfirmedMutation): ConfirmedMutation {
  const invalidated = invalidatedFields[newer.name];
  if (earlier.name !== invalidated?.earlierName || earlier.subject !== newer.subject) return earlier;
  const { [invalidated.field]: _, ...value } = earlier.value as Record<string, unknown>;
  return { ...earlier, value };
}
