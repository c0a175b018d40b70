import type { User } from '../accounts/users';
import type { Backend } from '../backend';
import { dateText, type Language } from '../formatting';
import type { NoticeKind } from '../notices/notices';

/** How many notices of each kind are unread. */
const UNREAD_NOTICES = 5;

/** Notifies the user of the latest follows, likes and comments. */
export function seedNotices(backend: Backend, user: User): void {
  const { posts, relations } = backend;
  const ownPosts = posts.of(user.id);
  const follows = relations.follows.to(user.id).map((follow) => ({ ...follow, about: dateText(follow.at) }));
  const likes = ownPosts.flatMap(({ id }) => posts.likes.to(id).map((like) => ({ ...like, about: id })));
  const comments = ownPosts
    .flatMap((post) => posts.commentsOf(post.id))
    .map((comment) => ({ ...comment, from: comment.author, about: comment.id }));

  sendNotices(backend, user, 'follow', follows, () => ({ zh: '关注了你', en: 'followed you' }));
  sendNotices(backend, user, 'like', likes, () => ({ zh: '赞了你的动态', en: 'liked your post' }));
  sendNotices(backend, user, 'reply', comments, ({ content }) => ({
    zh: `回复了你：${content}`,
    en: `replied: ${content}`,
  }));
}

/** Sends notices about the latest activities of other users. Each notice has the time of its activity. */
function sendNotices<Activity extends { from: number; at: number; about: string | number }>(
  { notices }: Backend,
  { id: to }: User,
  kind: NoticeKind,
  activities: Activity[],
  describe: (activity: Activity) => Record<Language, string>,
): void {
  const byOthers = activities.filter(({ from }) => from !== to).sort((one, other) => one.at - other.at);
  notices.markRead(to, kind, byOthers.at(-UNREAD_NOTICES - 1)?.at ?? 0);
  for (const activity of byOthers.slice(-UNREAD_NOTICES)) {
    const { from, at, about } = activity;
    const { zh, en } = describe(activity);
    notices.send({ kind, from, to, about }, (name) => ({ zh: `${name} ${zh}`, en: `${name} ${en}` }), at);
  }
}
