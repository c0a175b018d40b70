import { escapeMarkup } from '@/ui_kit/richtext/escapeMarkup';
import type { User } from '../accounts/users';
import type { Backend } from '../backend';
import type { Language } from '../formatting';
import { channelOf, type NoticeKind } from '../notices/notices';

/** How many notices of each kind are unread. */
const UNREAD_NOTICES = 5;

/** Notifies the user of the latest follows, likes and comments. */
export function seedNotices(backend: Backend, user: User): void {
  const { posts, relations } = backend;
  const ownPosts = posts.of(user.id);
  const follows = relations.follows.to(user.id);
  const likes = ownPosts.flatMap((post) => posts.likes.to(post.id));
  const comments = ownPosts
    .flatMap((post) => posts.commentsOf(post.id))
    .map((comment) => ({ ...comment, from: comment.author }));

  sendNotices(backend, user, 'follow', follows, () => ({ zh: '关注了你', en: 'followed you' }));
  sendNotices(backend, user, 'like', likes, () => ({ zh: '赞了你的动态', en: 'liked your post' }));
  sendNotices(backend, user, 'reply', comments, ({ content }) => ({
    zh: `回复了你：${content}`,
    en: `replied: ${content}`,
  }));
}

/** Sends notices about the latest activities of other users. Each notice has the time of its activity. */
function sendNotices<Activity extends { from: number; at: number }>(
  { users, notices, messenger }: Backend,
  { id }: User,
  kind: NoticeKind,
  activities: Activity[],
  describe: (activity: Activity) => Record<Language, string>,
): void {
  const byOthers = activities.filter(({ from }) => from !== id).sort((one, other) => one.at - other.at);
  notices.markRead(id, kind, byOthers.at(-UNREAD_NOTICES - 1)?.at ?? 0);
  for (const activity of byOthers.slice(-UNREAD_NOTICES)) {
    const name = escapeMarkup(users.getExisting(activity.from).profile.nickname);
    const { zh, en } = describe(activity);
    const texts = { zh: `${name} ${zh}`, en: `${name} ${en}` };
    messenger.sendSystemMessage(channelOf(kind), id, texts, activity.at);
  }
}
