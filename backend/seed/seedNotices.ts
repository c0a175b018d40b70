import type { User } from '../accounts/users';
import type { Backend } from '../backend';
import { dateText, type Language } from '../formatting';
import { likesReceived, repliesReceived } from '../notices/noticeServices';
import type { NoticeKind } from '../notices/notices';
import { isDeleted } from '../people/userStatus';

/** How many notices of each kind are unread. */
const UNREAD_NOTICES = 5;

/** An activity of another user, which the app also shows in a list of notices. */
interface Activity {
  from: number;
  at: number;
  about: string | number;
  /** What the other user has done. The notice begins with their name. */
  texts: Record<Language, string>;
}

/** Notifies the user of the latest follows, likes and comments. */
export function seedNotices(backend: Backend, user: User): void {
  const { relations, users } = backend;
  const fans = relations.follows.to(user.id).filter(({ from }) => !isDeleted(users.getExisting(from)));
  const follows = fans.map(({ from, at }) => ({
    from,
    at,
    about: dateText(at),
    texts: { zh: '关注了你', en: 'followed you' },
  }));
  const likes = likesReceived(backend, user.id).map(({ from, at, post, comment }) => ({
    from,
    at,
    about: comment ? `comment ${comment.id}` : post.id,
    texts: comment
      ? { zh: '赞了你的评论', en: 'liked your comment' }
      : { zh: '赞了你的动态', en: 'liked your post' },
  }));
  const replies = repliesReceived(backend, user.id).map(({ from, at, post, comment }) => ({
    from,
    at,
    about: comment?.id ?? `post-${post.id}`,
    texts: comment
      ? { zh: `回复了你：${comment.content}`, en: `replied: ${comment.content}` }
      : { zh: '在动态中提到了你', en: 'mentioned you in a post' },
  }));
  sendNotices(backend, user, 'follow', follows);
  sendNotices(backend, user, 'like', likes);
  sendNotices(backend, user, 'reply', replies);
}

/** Sends notices about the latest activities. Each notice has the time of its activity. */
function sendNotices(
  { notices }: Backend,
  { id: to }: User,
  kind: NoticeKind,
  activities: readonly Activity[],
): void {
  const oldestFirst = activities.toSorted((one, other) => one.at - other.at);
  notices.markRead(to, kind, oldestFirst.at(-UNREAD_NOTICES - 1)?.at ?? 0);
  for (const { from, at, about, texts } of oldestFirst.slice(-UNREAD_NOTICES)) {
    const writeTexts = (name: string) => ({ zh: `${name} ${texts.zh}`, en: `${name} ${texts.en}` });
    notices.send({ kind, from, to, about }, writeTexts, at);
  }
}
