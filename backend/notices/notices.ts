import { type SystemAccount, systemAccounts } from '@/api/client/systemAccounts';
import { escapeMarkup } from '@/ui_kit/richtext/escapeMarkup';
import { isSettingOn } from '../accounts/switches';
import type { UserSettings } from '../accounts/users';
import type { Language } from '../formatting';
import { hasValues } from '../storage/hasValues';
import type { Collection } from '../storage/store';
import type { WithMessenger } from '../stores';

export type NoticeKind = 'like' | 'follow' | 'unfollow' | 'reply' | 'post';

/** Each kind has a channel in the receiver's list of chats, and a setting that turns it off. */
const kinds: Record<NoticeKind, { channel: SystemAccount; setting: keyof UserSettings }> = {
  like: { channel: systemAccounts.likes, setting: 'pushLike' },
  follow: { channel: systemAccounts.followers, setting: 'pushFollow' },
  unfollow: { channel: systemAccounts.admin, setting: 'pushUnfollow' },
  reply: { channel: systemAccounts.replies, setting: 'pushReply' },
  post: { channel: systemAccounts.admin, setting: 'pushPost' },
};

/** Informs the user `to` about an action of the user `from`, such as a like. */
interface Notice {
  kind: NoticeKind;
  from: number;
  to: number;
  /** Identifies the action, for example by the id of the post. The same action isn't reported twice. */
  about: string | number;
}

interface SentNotice extends Notice {
  messageId: number;
}

/** Notifies users of likes, follows, replies and new posts. */
export class Notices {
  /** Each notice by its `keyOf`. */
  private readonly sent: Collection<SentNotice>;
  /** When each user last opened each list of notices. */
  private readonly readTimes: Collection<Partial<Record<NoticeKind, number>>>;
  /**
   * The previous values of `readTimes`. When the user opens a list, all its notices are marked as read, but
   * its later pages must still show the new ones as unread.
   */
  private readonly previousReadTimes: Collection<Partial<Record<NoticeKind, number>>>;

  constructor(private readonly backend: WithMessenger) {
    this.sent = backend.store.collection('told');
    this.readTimes = backend.store.collection('noticesRead');
    this.previousReadTimes = backend.store.collection('noticesReadBefore');
  }

  /**
   * Sends each notice only once, and only if the receiver wants it. `writeTexts` gets the nickname of the
   * user `from`, or the receiver's alias for that user. The notice is dated `at`, or now.
   */
  send(notice: Notice, writeTexts: (name: string) => Record<Language, string>, at?: number): void {
    if (this.sent.has(keyOf(notice)) || !this.isWanted(notice)) return;
    const { kind, from, to } = notice;
    const { users, relations, messenger } = this.backend;
    const name = relations.remark(to, from) || users.getExisting(from).profile.nickname;
    const texts = writeTexts(escapeMarkup(name));
    const messageId = messenger.sendSystemMessage(kinds[kind].channel, to, texts, at);
    this.sent.put(keyOf(notice), { ...notice, messageId });
  }

  private isWanted({ kind, from, to }: Notice): boolean {
    const { users, relations } = this.backend;
    const receiver = users.get(to);
    if (!receiver || to === from || relations.eitherBlocks(to, from)) return false;
    return isSettingOn(this.backend, receiver, kinds[kind].setting);
  }

  /**
   * Removes the matching notices from the users' chats, for example after a post was deleted. They stay in
   * `sent`, so that the same action isn't reported again.
   */
  remove(filter: Partial<Notice>): void {
    const found = [...this.sent.values()].filter((notice) => hasValues(notice, filter));
    this.backend.messenger.recall(found.map(({ messageId }) => messageId));
  }

  /** Removes all notices that the user `from` has caused, or only those that were sent to `to`. */
  removeAll(from: number, to?: number): void {
    this.remove(to === undefined ? { from } : { from, to });
  }

  /**
   * Call this when the user loads a page of a list of notices. Notices that are newer than `readUntil` are
   * shown as unread. Opening the first page (`cursor` 0) marks all notices as read for the next visit.
   */
  openPage(userId: number, kind: NoticeKind, cursor: number): { readUntil: number } {
    if (cursor > 0) return { readUntil: this.previousReadTimes.get(userId)?.[kind] ?? 0 };
    const readUntil = this.readTimes.get(userId)?.[kind] ?? 0;
    this.previousReadTimes.put(userId, { ...this.previousReadTimes.get(userId), [kind]: readUntil });
    this.markRead(userId, kind);
    return { readUntil };
  }

  markRead(userId: number, kind: NoticeKind, at = this.backend.now()): void {
    this.readTimes.put(userId, { ...this.readTimes.get(userId), [kind]: at });
  }
}

const keyOf = ({ kind, from, to, about }: Notice): string => `${kind} ${from}>${to} ${about}`;

/** The parameter type of functions that send notices. */
export interface WithNotices extends WithMessenger {
  readonly notices: Notices;
}
