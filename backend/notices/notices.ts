import { type SystemAccount, systemAccounts } from '@/api/client/systemAccounts';
import { escapeMarkup } from '@/ui_kit/richtext/escapeMarkup';
import { isSettingOn } from '../accounts/switches';
import type { UserSettings } from '../accounts/users';
import type { Language } from '../formatting';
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

/** Notifies users of likes, follows, replies and new posts. */
export class Notices {
  /** The key of each entry contains the whole notice: see `keyOf` and `parseKey`. */
  private readonly sent: Collection<{ messageId?: number }>;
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
    this.sent.put(keyOf(notice), { messageId });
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
    const messageIds: number[] = [];
    for (const [key, { messageId }] of this.sent.entries()) {
      if (messageId !== undefined && matches(parseKey(key), filter)) messageIds.push(messageId);
    }
    this.backend.messenger.recall(messageIds);
  }

  /** Removes all notices that the user `from` has caused, or only those that were sent to `to`. */
  removeAll(from: number, to?: number): void {
    this.remove(to === undefined ? { from } : { from, to });
  }

  /**
   * Returns when the user last opened a list of notices, so that newer notices are shown as unread. Call this
   * for each page that the user loads. The first page (`cursor` 0) marks all notices as read, but later pages
   * still get the earlier time.
   */
  recordReading(userId: number, kind: NoticeKind, cursor: number): number {
    if (cursor > 0) return this.previousReadTimes.get(userId)?.[kind] ?? 0;
    const readUntil = this.readTimes.get(userId)?.[kind] ?? 0;
    this.previousReadTimes.put(userId, { ...this.previousReadTimes.get(userId), [kind]: readUntil });
    this.markRead(userId, kind);
    return readUntil;
  }

  markRead(userId: number, kind: NoticeKind, at = this.backend.now()): void {
    this.readTimes.put(userId, { ...this.readTimes.get(userId), [kind]: at });
  }
}

const keyOf = ({ kind, from, to, about }: Notice): string => `${kind} ${from}>${to} ${about}`;

function parseKey(key: string): Notice {
  const [, kind, from, to, about = ''] = key.match(/^(\w+) (\d+)>(\d+) (.*)$/) ?? [];
  return { kind: kind as NoticeKind, from: Number(from), to: Number(to), about };
}

const matches = (notice: Notice, { kind, from, to, about }: Partial<Notice>): boolean =>
  (kind === undefined || notice.kind === kind) &&
  (from === undefined || notice.from === from) &&
  (to === undefined || notice.to === to) &&
  (about === undefined || notice.about === String(about));

/** The parameter type of functions that send notices. */
export interface WithNotices extends WithMessenger {
  readonly notices: Notices;
}
