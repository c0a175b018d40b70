import type { Preferences } from '../ports';
import type { MessageRecord } from '../store/records';

/** A message. `wasDraft` means that the chat's draft must be deleted once the message is stored. */
export type LogEntry = [message: MessageRecord, wasDraft?: boolean];

/**
 * Keeps messages in the phone's preferences until the database has stored them. Opening the database takes a
 * while, and the app can be killed in the meantime.
 */
export class WriteAheadLog {
  constructor(private readonly preferences: Preferences) {}

  /** Returns the user's messages, oldest first, including those from earlier runs of the app. */
  entriesOf(uid: string): readonly LogEntry[] {
    return this.preferences.readJson<LogEntry[]>(keyOf(uid), []);
  }

  add(entry: LogEntry): void {
    const [{ fromUid }] = entry;
    this.write(fromUid, [...this.entriesOf(fromUid), entry]);
  }

  /** Returns whether any message was removed. */
  remove(shouldRemove: (message: MessageRecord) => boolean, uid: string): boolean {
    const entries = this.entriesOf(uid);
    const others = entries.filter(([message]) => !shouldRemove(message));
    if (others.length === entries.length) return false;
    this.write(uid, others);
    return true;
  }

  private write(uid: string, entries: readonly LogEntry[]): void {
    void this.preferences.set(keyOf(uid), entries.length > 0 ? JSON.stringify(entries) : '');
  }
}

const keyOf = (uid: string) => `${uid}_unstored_messages`;
