import { type SystemAccount, systemAccounts } from '@/im/client/systemAccounts';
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
  reply: { channel: systemAccounts.forwards, setting: 'pushReply' },
  post: { channel: systemAccounts.admin, setting: 'pushPost' },
};

/** Notifies users of what others did with them and their posts. */
export class Notices {
  private readonly sent: Collection<{ messageId?: number }>;
  /** When each user last opened the list of each kind. */
  private readonly readTimes: Collection<Partial<Record<NoticeKind, number>>>;
  /** The value of `readTimes` before that. */
  private readonly previousReadTimes: Collection<Partial<Record<NoticeKind, number>>>;

  constructor(private readonly backend: WithMessenger) {
    this.sent = backend.store.collection('told');
    this.readTimes = backend.store.collection('noticesRead');
    this.previousReadTimes = backend.store.collection('noticesReadBefore');
  }

  /**
   * Sends a short notice about what a user did. The receiver sees the alias that they have given this user. `about`
   * identifies the action, so that a repeated one, such as liking a post again, isn't reported twice. Users get no
   * notices about somebody whom they block.
   */
  send(
    kind: NoticeKind,
    to: number,
    from: number,
    about: string | number,
    lineOf: (name: string) => Record<Language, string>,
  ): void {
    const { users, relations, messenger } = this.backend;
    const receiver = users.get(to);
    const { channel, setting } = kinds[kind];
    const key = `${kind} ${from}>${to} ${about}`;
    if (
      to === from ||
      !receiver ||
      !isSettingOn(this.backend, receiver, setting) ||
      relations.eitherBlocks(to, from) ||
      this.sent.has(key)
    )
      return;
    const name = relations.remark(to, from) || users.get(from)!.profile.nickname;
    this.sent.put(key, { messageId: messenger.sendSystemMessage(channel, to, lineOf(escapeMarkup(name))) });
  }

  /**
   * Removes notices, because the post or comment was deleted, or because the receiver has blocked the user. Without
   * `about`, all notices of this kind are removed.
   */
  withdraw(
    kind: NoticeKind,
    from: number,
    { to, about }: { to?: number; about?: string | number } = {},
  ): void {
    const start = to === undefined ? `${kind} ${from}>` : `${kind} ${from}>${to} `;
    const end = about === undefined ? '' : ` ${about}`;
    const withdrawn = [...this.sent.entries()].filter(([key]) => key.startsWith(start) && key.endsWith(end));
    this.backend.messenger.withdraw(withdrawn.flatMap(([, { messageId }]) => messageId ?? []));
  }

  /** Removes all notices about a user. Otherwise, their name and words would stay in the receivers' lists of chats. */
  withdrawAll(from: number, to?: number): void {
    for (const kind of Object.keys(kinds) as NoticeKind[]) this.withdraw(kind, from, { to });
  }

  /**
   * Notices after this time are unread in the list that the user is loading. Its first page marks all of them as
   * read, but for the next pages, the earlier time still applies.
   */
  recordReading(userId: number, kind: NoticeKind, last: number): number {
    const since = (last > 0 ? this.previousReadTimes : this.readTimes).get(userId)?.[kind] ?? 0;
    if (last <= 0) {
      this.previousReadTimes.put(userId, { ...this.previousReadTimes.get(userId), [kind]: since });
      this.markRead(userId, kind);
    }
    return since;
  }

  markRead(userId: number, kind: NoticeKind, at = this.backend.now()): void {
    this.readTimes.put(userId, { ...this.readTimes.get(userId), [kind]: at });
  }
}

/** For code that also sends notices. */
export interface WithNotices extends WithMessenger {
  readonly notices: Notices;
}
