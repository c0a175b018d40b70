import { describe, expect, it } from 'vitest';
import { PostReplyPerm, PostStatus, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { checkCommentPermission, checkPostVisibility } from './permissions';

/** How the viewer stands to the author. */
const viewers = {
  author: { isSelf: true, isFollowing: false, isFollower: false },
  fan: { isSelf: false, isFollowing: true, isFollower: false },
  'followed by the author': { isSelf: false, isFollowing: false, isFollower: true },
  stranger: { isSelf: false, isFollowing: false, isFollower: false },
};

const whoMay = (check: (viewer: typeof viewers.author) => string) =>
  Object.entries(viewers).flatMap(([name, viewer]) => (check(viewer) === 'ok' ? [name] : []));

const everybody = Object.keys(viewers);

describe('who sees a post', () => {
  const { PUBLIC, ONLY_FOLLOWERS, PRIVATE } = PostVisible;
  it.each([
    [PUBLIC, PostStatus.NORMAL, everybody],
    [PUBLIC, PostStatus.SENSITIVE, everybody],
    [ONLY_FOLLOWERS, PostStatus.NORMAL, ['author', 'fan']],
    [PRIVATE, PostStatus.NORMAL, ['author']],
    [PRIVATE, PostStatus.RECYCLED_BY_AUTHOR, []],
    [PUBLIC, PostStatus.RECYCLED_BY_ADMIN, []],
  ])('visible %i, status %i: %j', (visible, status, those) => {
    expect(whoMay((viewer) => checkPostVisibility({ visible, status }, viewer))).toEqual(those);
  });
});

describe('who may comment', () => {
  it.each([
    [PostReplyPerm.UNLIMITED, everybody],
    [PostReplyPerm.FOR_FOLLOWER, ['author', 'fan']],
    [PostReplyPerm.FOR_FOLLOWING, ['author', 'followed by the author']],
    [PostReplyPerm.FOR_SELF, ['author']],
  ])('permission %i: %j', (replyPerm, those) => {
    expect(whoMay((viewer) => checkCommentPermission({ replyPerm }, viewer))).toEqual(those);
  });
});
