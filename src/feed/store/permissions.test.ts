/*
 * Checks who may see a post and who may comment on it. Each table row sets one combination of enum
 * values, runs the check for four kinds of readers, and compares the names of those who pass with
 * the expected phrase, which also serves as the test's title.
 */
import { describe, expect, it } from 'vitest';
import { PostReplyPerm, PostStatus, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { canComment, checkPostVisibility } from './permissions';

/**
 * The flags describe the author as the reader sees them. With `isFollowing` the reader follows the
 * author and so counts among the followers; with `isFollower` the author follows the reader.
 */
const noRelation = { isSelf: false, isFollowing: false, isFollower: false };

/** Readers by their relation to the author. */
const readers = {
  'the author': { ...noRelation, isSelf: true },
  followers: { ...noRelation, isFollowing: true },
  'followed users': { ...noRelation, isFollower: true },
  strangers: noRelation,
};
/** Returns the names of the readers for whom a check succeeds, as in "the author and followers". */
function namesOf(isAllowed: (reader: typeof noRelation) => boolean): string {
  const all = Object.entries(readers);
  const allowed = all.filter(([, reader]) => isAllowed(reader));
  if (allowed.length === all.length) return 'everybody';
  // Names are joined in the order of `readers`, so the expected phrases must put the author first.
  return allowed.map(([name]) => name).join(' and ') || 'nobody';
}

describe('a post can be seen by', () => {
  it.each<[readers: string, keyof typeof PostVisible, keyof typeof PostStatus]>([
    ['everybody', 'PUBLIC', 'NORMAL'],
    ['everybody', 'PUBLIC', 'SENSITIVE'],
    ['the author and followers', 'ONLY_FOLLOWERS', 'NORMAL'],
    ['the author', 'PRIVATE', 'NORMAL'],
    ['nobody', 'PRIVATE', 'RECYCLED_BY_AUTHOR'],
    ['nobody', 'PUBLIC', 'RECYCLED_BY_ADMIN'],
  ])('%s if its visibility is %s and its status %s', (allowed, visible, status) => {
    const post = { visible: PostVisible[visible], status: PostStatus[status] };
    // The status is checked before `isSelf`, which is why a recycled post is hidden even from its
    // author.
    expect(namesOf((reader) => checkPostVisibility(post, reader) === 'ok')).toEqual(allowed);
  });
});

describe('a post accepts comments from', () => {
  it.each<[readers: string, keyof typeof PostReplyPerm]>([
    ['everybody', 'UNLIMITED'],
    ['the author and followers', 'FOR_FOLLOWER'],
    ['the author and followed users', 'FOR_FOLLOWING'],
    ['the author', 'FOR_SELF'],
  ])('%s if its reply permission is %s', (allowed, replyPerm) => {
    const post = { replyPerm: PostReplyPerm[replyPerm] };
    expect(namesOf((reader) => canComment(post, reader))).toEqual(allowed);
  });
});
