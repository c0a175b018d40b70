import type { PersistedValue } from '../stores/PersistedValue';
import { type MutationName, overriddenFields } from './mutations';

/** A change by the user that the server has confirmed. */
export interface ConfirmedMutation {
  readonly name: MutationName;
  readonly subject: unknown;
  readonly value: unknown;
  /** Unix time in milliseconds. */
  readonly createdAt: number;
}

export type StoredConfirmedMutation = [
  name: MutationName,
  subject: unknown,
  value: unknown,
  createdAt: number,
];

/** After this time, changes from other devices take precedence. */
export const MUTATION_MAX_AGE_MS = 3 * 24 * 60 * 60 * 1000;

const MAX_ENTRIES = 200;

/**
 * The mutations that the server has confirmed recently, newest
 * last. Cached replies may be older and not contain them.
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
    // Mutations of chats and settings have string ids. Their current state is already stored elsewhere.
    if (typeof subject === 'string' && name !== 'albumPhoto') return;
    const others = this.entries
      .filter((entry) => entry.name !== name || entry.subject !== subject)
      .map((entry) => withoutOverriddenField(entry, confirmed));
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

/** Removes the field of an earlier mutation that a newer one has made invalid. */
function withoutOverriddenField(earlier: ConfirmedMutation, newer: ConfirmedMutation): ConfirmedMutation {
  const overridden = overriddenFields[newer.name];
  if (!overridden || earlier.name !== overridden.mutation || earlier.subject !== newer.subject)
    return earlier;
  const { [overridden.field]: _, ...value } = earlier.value as Record<string, unknown>;
  return { ...earlier, value };
}
