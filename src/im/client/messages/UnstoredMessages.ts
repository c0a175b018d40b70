import type { Preferences } from '../ports';
import type { MessageRecord } from '../store/records';

export interface UnstoredMessage {
  message: MessageRecord;
  /** Whether storing the message must also delete the chat's draft. */
  wasDraft?: boolean;
}

/**
 * Keeps messages in the phone's preferences until the database has stored them. Opening the database takes a
 * while, and the app can be killed in the meantime.
 */
export class UnstoredMessages {
  constructor(private readonly preferences: Preferences) {}

  /** Returns the user's oldest message, which may be from an earlier run of the app. */
  oldest(uid: string): UnstoredMessage | undefined {
    return this.read(uid)[0];
  }

  add(unstored: UnstoredMessage): void {
    const { fromUid } = unstored.message;
    this.write(fromUid, [...this.read(fromUid), unstored]);
  }

  remove({ clientMsgNo, fromUid }: MessageRecord): void {
    this.removeAll(fromUid, (message) => message.clientMsgNo === clientMsgNo);
  }

  /** Returns whether any message was removed. */
  removeAll(uid: string, shouldRemove: (message: MessageRecord) => boolean): boolean {
    const all = this.read(uid);
    const others = all.filter(({ message }) => !shouldRemove(message));
    if (others.length === all.length) return false;
    this.write(uid, others);
    return true;
  }

  private read(uid: string): UnstoredMessage[] {
    const stored = this.preferences.readJson<StoredMessage[]>(keyOf(uid), []);
    return stored.map(([message, wasDraft]) => ({ message, wasDraft }));
  }

  private write(uid: string, messages: readonly UnstoredMessage[]): void {
    const stored = messages.map(({ message, wasDraft }): StoredMessage => [message, wasDraft]);
    void this.preferences.set(keyOf(uid), stored.length > 0 ? JSON.stringify(stored) : '');
  }
}

type StoredMessage = [message: MessageRecord, wasDraft?: boolean];

const keyOf = (uid: string) => `${uid}_unstored_messages`;
