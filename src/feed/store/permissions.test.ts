import { expect, it } from 'vitest';
import { PostReplyPerm, PostStatus, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { checkCommentPermission, checkPostVisibility } from './permissions';

/** Viewers by their relation to the author. */
const viewers = {
  author: { isSelf: true, isFollowing: false, isFollower: false },
  fan: { isSelf: false, isFollowing: true, isFollower: false },
  'followed by the author': { isSelf: false, isFollowing: false, isFollower: true },
  stranger: { isSelf: false, isFollowing: false, isFollower: false },
};

const allowedViewers = (check: (viewer: typeof viewers.author) => string) =>
  Object.entries(viewers).flatMap(([name, viewer]) => (check(viewer) === 'ok' ? [name] : []));

const everyone = Object.keys(viewers);

it.each<[keyof typeof PostVisible, keyof typeof PostStatus, string[]]>([
  ['PUBLIC', 'NORMAL', everyone],
  ['PUBLIC', 'SENSITIVE', everyone],
  ['ONLY_FOLLOWERS', 'NORMAL', ['author', 'fan']],
  ['PRIVATE', 'NORMAL', ['author']],
  ['PRIVATE', 'RECYCLED_BY_AUTHOR', []],
  ['PUBLIC', 'RECYCLED_BY_ADMIN', []],
])('a post with the visibility %s and the status %s can be seen by %j', (visible, status, expected) => {
  const post = { visible: PostVisible[visible], status: PostStatus[status] };
  expect(allowedViewers((viewer) => checkPostVisibility(post, viewer))).toEqual(expected);
});

it.each<[keyof typeof PostReplyPerm, string[]]>([
  ['UNLIMITED', everyone],
  ['FOR_FOLLOWER', ['author', 'fan']],
  ['FOR_FOLLOWING', ['author', 'followed by the author']],
  ['FOR_SELF', ['author']],
])('a post with the reply permission %s accepts comments from %j', (replyPerm, expected) => {
  const post = { replyPerm: PostReplyPerm[replyPerm] };
  expect(allowedViewers((viewer) => checkCommentPermission(post, viewer))).toEqual(expected);
});
