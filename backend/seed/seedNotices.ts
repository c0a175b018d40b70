import type { Backend } from '../backend';
import type { SystemChannel } from '../im/systemChannels';
import type { NoticeKind } from '../notices';
import type { User } from '../users';
import { tellEarlier } from './tellEarlier';

interface Deed {
  from: number;
  at: number;
  text: string;
  english: string;
}

/** Of each kind. */
const unreadNotices = 5;

/** The latest deeds that the notice pages list, each as the line that came when it was done. */
export function seedNotices(backend: Backend, { id }: User): void {
  const { posts, relations, users, notices } = backend;
  const own = posts.of(id);
  const kinds = [
    [
      'QUON_PUSH_FOLLOW',
      'follow',
      relations.follows
        .to(id)
        .map(({ from, at }) => ({ from, at, text: '关注了你', english: 'followed you' })),
    ],
    [
      'QUON_PUSH_LIKE',
      'like',
      own
        .flatMap((post) => posts.likes.to(post.id))
        .map(({ from, at }) => ({ from, at, text: '赞了你的动态', english: 'liked your post' })),
    ],
    [
      'QUON_PUSH_REPLY',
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
  ] satisfies [SystemChannel, NoticeKind, Deed[]][];
  for (const [channel, kind, deeds] of kinds) {
    const byOthers = deeds.filter(({ from }) => from !== id).sort((one, other) => one.at - other.at);
    notices.markRead(id, kind, byOthers.at(-unreadNotices - 1)?.at ?? 0);
    for (const { from, at, text, english } of byOthers.slice(-unreadNotices)) {
      const { nickname } = users.get(from)!.profile;
      tellEarlier(backend, channel, id, at, { zh: `${nickname} ${text}`, en: `${nickname} ${english}` });
    }
  }
}
