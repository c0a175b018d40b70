import { type SystemAccount, systemAccounts } from '@/im/client/systemAccounts';
import { escapeMarkup } from '@/ui_kit/richtext/escapeMarkup';
import { isSettingOn } from '../accounts/switches';
import type { UserSettings } from '../accounts/users';
import type { Language } from '../formatting';
import type { Collection } from '../storage/store';
import type { WithMessenger } from '../stores';

export type NoticeKind = 'like' | 'follow' | 'unfollow' | 'reply' | 'post';

/** Each kind has a channel in the receiver's list of chats, and a switch that silences it. */
const kinds: Record<NoticeKind, { channel: SystemAccount; wantedIf: keyof UserSettings }> = {
  like: { channel: systemAccounts.likes, wantedIf: 'pushLike' },
  follow: { channel: systemAccounts.followers, wantedIf: 'pushFollow' },
  unfollow: { channel: systemAccounts.house, wantedIf: 'pushUnfollow' },
  reply: { channel: systemAccounts.forwards, wantedIf: 'pushReply' },
  post: { channel: systemAccounts.house, wantedIf: 'pushPost' },
};

/** Tells people what others did with them and their posts. The lists behind it are made from the likes and comments themselves. */
export class Notices {
  private readonly told: Collection<{ messageId?: number }>;
  /** When somebody last looked at each kind, and up to when he had seen it before. */
  private readonly readTimes: Collection<Partial<Record<NoticeKind, number>>>;
  private readonly listTimes: Collection<Partial<Record<NoticeKind, number>>>;

  constructor(private readonly backend: WithMessenger) {
    this.told = backend.store.collection('told');
    this.readTimes = backend.store.collection('noticesRead');
    this.listTimes = backend.store.collection('noticesReadBefore');
  }

  /**
   * Sends one line about what somebody did, under the name by which its reader knows him. `about` names it: doing the
   * same again (unlike, like) is no news. Nobody hears of people they have blocked.
   */
  tell(
    kind: NoticeKind,
    to: number,
    from: number,
    about: string | number,
    lineOf: (name: string) => Record<Language, string>,
  ): void {
    const { users, relations, messenger } = this.backend;
    const receiver = users.get(to);
    const { channel, wantedIf } = kinds[kind];
    const key = `${kind} ${from}>${to} ${about}`;
    if (
      to === from ||
      !receiver ||
      !isSettingOn(this.backend, receiver, wantedIf) ||
      relations.eitherBlocks(to, from) ||
      this.told.has(key)
    )
      return;
    const name = relations.remark(to, from) || users.get(from)!.profile.nickname;
    this.told.put(key, { messageId: messenger.sendSystemMessage(channel, to, lineOf(escapeMarkup(name))) });
  }

  /**
   * What somebody has deleted, or all of it, isn't to be read in the notice of it either; nor is what those did whom
   * its reader blocks.
   */
  withdraw(
    kind: NoticeKind,
    from: number,
    { to, about }: { to?: number; about?: string | number } = {},
  ): void {
    const start = to === undefined ? `${kind} ${from}>` : `${kind} ${from}>${to} `;
    const end = about === undefined ? '' : ` ${about}`;
    const gone = [...this.told.entries()].filter(([key]) => key.startsWith(start) && key.endsWith(end));
    this.backend.messenger.withdraw(gone.flatMap(([, { messageId }]) => messageId ?? []));
  }

  /** Whatever somebody did: his name and words would go on standing in the lists of chats, and lead to nothing. */
  withdrawAll(from: number, to?: number): void {
    for (const kind of Object.keys(kinds) as NoticeKind[]) this.withdraw(kind, from, { to });
  }

  /**
   * Since when notices are unread in the list that the user reads. With its first page he has seen them all; those on the
   * next ones are as new as they were then.
   */
  unreadSince(userId: number, kind: NoticeKind, last: number): number {
    const since = (last > 0 ? this.listTimes : this.readTimes).get(userId)?.[kind] ?? 0;
    if (last <= 0) {
      this.listTimes.put(userId, { ...this.listTimes.get(userId), [kind]: since });
      this.markRead(userId, kind);
    }
    return since;
  }

  markRead(userId: number, kind: NoticeKind, at = this.backend.now()): void {
    this.readTimes.put(userId, { ...this.readTimes.get(userId), [kind]: at });
  }
}

/** For whatever followers and owners hear of. */
export interface WithNotices extends WithMessenger {
  readonly notices: Notices;
}
