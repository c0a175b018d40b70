import type { PersistedValue } from '../stores/PersistedValue';
import { type MutationName, overrides } from './mutations';

export type ConfirmedMutation = [name: MutationName, subject: unknown, value: unknown, createdAt: number];

/** After this time, changes from other devices take precedence. */
export const MUTATION_MAX_AGE_MS = 3 * 24 * 60 * 60 * 1000;

const MAX_ENTRIES = 200;

/**
 * The mutations that the server has confirmed recently, newest last. Cached replies may be older and not contain
 * them.
 */
export class ConfirmedMutations {
  private entries: readonly ConfirmedMutation[];

  constructor(private readonly storage: PersistedValue<ConfirmedMutation[]>) {
    this.entries = storage.initialValue.filter(
      ([, , , createdAt]) => Date.now() - createdAt <= MUTATION_MAX_AGE_MS,
    );
  }

  get all(): readonly ConfirmedMutation[] {
    return this.entries;
  }

  add(confirmed: ConfirmedMutation): void {
    const [name, subject] = confirmed;
    // Mutations of chats and settings have string ids. Their current state is already stored elsewhere.
    if (typeof subject === 'string' && name !== 'albumPhoto') return;
    const others = this.entries.filter((entry) => entry[0] !== name || entry[1] !== subject);
    this.entries = [...others.map((entry) => withoutOverridden(entry, confirmed)), confirmed].slice(
      -MAX_ENTRIES,
    );
    this.storage.save([...this.entries]);
  }
}

/** Removes the field of an earlier mutation that the newly confirmed one has made invalid. */
function withoutOverridden(entry: ConfirmedMutation, [name, subject]: ConfirmedMutation): ConfirmedMutation {
  const [earlier, field = ''] = overrides[name] ?? [];
  if (entry[0] !== earlier || entry[1] !== subject) return entry;
  const { [field]: _, ...rest } = entry[2] as Record<string, unknown>;
  return [entry[0], subject, rest, entry[3]];
}
