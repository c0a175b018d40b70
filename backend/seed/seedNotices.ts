import { type SystemAccount, systemAccounts } from '@/im/client/systemAccounts';
import { escapeMarkup } from '@/ui_kit/richtext/escapeMarkup';
import type { User } from '../accounts/users';
import type { Backend } from '../backend';
import type { NoticeKind } from '../notices/notices';

interface Activity {
  from: number;
  at: number;
  text: string;
  english: string;
}

/** How many notices of each kind are unread. */
const UNREAD_NOTICES = 5;

/** Notifies the user of the latest follows, likes and comments. Each notice has the time of the activity. */
export function seedNotices(backend: Backend, { id }: User): void {
  const { posts, relations, users, notices, messenger } = backend;
  const own = posts.of(id);
  const kinds = [
    [
      systemAccounts.followers,
      'follow',
      relations.follows
        .to(id)
        .map(({ from, at }) => ({ from, at, text: '关注了你', english: 'followed you' })),
    ],
    [
      systemAccounts.likes,
      'like',
      own
        .flatMap((post) => posts.likes.to(post.id))
        .map(({ from, at }) => ({ from, at, text: '赞了你的动态', english: 'liked your post' })),
    ],
    [
      systemAccounts.forwards,
      'reply',
      own
        .flatMap((post) => posts.commentsOf(post.id))
        .map(({ author, at, content }) => ({
          from: author,
          at,
          text: `回复了你：${content}`,
          english: `replied: ${content}`,
        })),
    ],
  ] satisfies [SystemAccount, NoticeKind, Activity[]][];
  for (const [channel, kind, activities] of kinds) {
    const byOthers = activities.filter(({ from }) => from !== id).sort((one, other) => one.at - other.at);
    notices.markRead(id, kind, byOthers.at(-UNREAD_NOTICES - 1)?.at ?? 0);
    for (const { from, at, text, english } of byOthers.slice(-UNREAD_NOTICES)) {
      const name = escapeMarkup(users.getExisting(from).profile.nickname);
      messenger.sendSystemMessage(channel, id, { zh: `${name} ${text}`, en: `${name} ${english}` }, at);
    }
  }
}
