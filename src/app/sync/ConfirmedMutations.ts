import type { PersistedValue } from '../stores/PersistedValue';
import { type MutationName, overrides } from './mutations';

export type ConfirmedMutation = [name: MutationName, subject: unknown, value: unknown, createdAt: number];

/** After so many ms another phone's word counts for more. */
export const MUTATION_MAX_AGE_MS = 3 * 24 * 60 * 60 * 1000;

/** So many are remembered. */
const MOST = 200;

/** What the server has taken lately, the latest last: lists that the phone kept before don't know of it. */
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
    // Chats and switches are kept elsewhere as they are now.
    if (typeof subject === 'string' && name !== 'albumPhoto') return;
    const others = this.entries.filter((entry) => entry[0] !== name || entry[1] !== subject);
    this.entries = [...others.map((entry) => withoutOverridden(entry, confirmed)), confirmed].slice(-MOST);
    this.storage.save([...this.entries]);
  }
}

/** Of an earlier choice, what still holds after this one. */
function withoutOverridden(entry: ConfirmedMutation, [name, subject]: ConfirmedMutation): ConfirmedMutation {
  const [earlier, field = ''] = overrides[name] ?? [];
  if (entry[0] !== earlier || entry[1] !== subject) return entry;
  const { [field]: _, ...rest } = entry[2] as Record<string, unknown>;
  return [entry[0], subject, rest, entry[3]];
}
