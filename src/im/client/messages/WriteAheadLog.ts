import type { Preferences } from '../ports';
import type { MessageRecord } from '../store/records';

/** A message, and whether it was the chat's draft. */
type Entry = [message: MessageRecord, wasDraft?: boolean];

/**
 * The messages that the database is just storing. That takes a moment in which the app can be killed; the phone's
 * preferences are quicker.
 */
export class WriteAheadLog {
  private readonly entries = new Set<Entry>();

  constructor(
    private readonly preferences: Preferences,
    private readonly uid: () => string,
  ) {}

  async during<Result>(entry: Entry, store: () => Promise<Result>): Promise<Result> {
    this.entries.add(entry);
    this.write();
    try {
      return await store();
    } finally {
      this.entries.delete(entry);
      this.write();
    }
  }

  /** Stores what an earlier run may not have stored. */
  async recover(store: (...entry: Entry) => Promise<unknown>): Promise<void> {
    const unstored = await this.preferences.readJson<Entry[]>(this.key, []);
    for (const entry of unstored) await store(...entry);
    if (unstored.length > 0) this.write();
  }

  private write(): void {
    const text = this.entries.size > 0 ? JSON.stringify([...this.entries]) : '';
    void this.preferences.set(this.key, text);
  }

  private get key(): string {
    return `${this.uid()}_unstored_messages`;
  }
}
