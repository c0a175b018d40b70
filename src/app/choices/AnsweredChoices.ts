import type { Note } from '../stores/Note';
import { type ChoiceName, overrules } from './mutations';

export type Answered = [name: ChoiceName, subject: unknown, value: unknown, chosen: number];

/** After so many ms another phone's word counts for more. */
export const OUTDATED = 3 * 24 * 60 * 60 * 1000;

/** So many are remembered. */
const MOST = 200;

/** What the server has taken lately, the latest last: lists that the phone kept before don't know of it. */
export class AnsweredChoices {
  private entries: readonly Answered[];

  constructor(private readonly note: Note<Answered[]>) {
    this.entries = note.kept.filter(([, , , chosen]) => Date.now() - chosen <= OUTDATED);
  }

  get all(): readonly Answered[] {
    return this.entries;
  }

  add(answered: Answered): void {
    const [name, subject] = answered;
    // Chats and switches are kept elsewhere as they are now.
    if (typeof subject === 'string' && name !== 'albumPhoto') return;
    const others = this.entries.filter((entry) => entry[0] !== name || entry[1] !== subject);
    this.entries = [...others.map((entry) => withoutOverruled(entry, answered)), answered].slice(-MOST);
    this.note.keep([...this.entries]);
  }
}

/** Of an earlier choice, what still holds after this one. */
function withoutOverruled(entry: Answered, [name, subject]: Answered): Answered {
  const [earlier, field = ''] = overrules[name] ?? [];
  if (entry[0] !== earlier || entry[1] !== subject) return entry;
  const { [field]: _, ...rest } = entry[2] as Record<string, unknown>;
  return [entry[0], subject, rest, entry[3]];
}
