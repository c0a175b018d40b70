import { describe, expect, it } from 'vitest';
import { PostReplyPerm, PostStatus, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { checkCommentPermission, checkPostVisibility } from './permissions';

const noRelation = { isSelf: false, isFollowing: false, isFollower: false };

/** Readers by their relation to the author. */
const readers = {
  author: { ...noRelation, isSelf: true },
  fan: { ...noRelation, isFollowing: true },
  'followed by the author': { ...noRelation, isFollower: true },
  stranger: noRelation,
};
/** Returns the names of the readers for whom a check succeeds, as in "author, fan". */
function namesOf(isAllowed: (reader: typeof noRelation) => boolean): string {
  const all = Object.entries(readers);
  const allowed = all.filter(([, reader]) => isAllowed(reader));
  if (allowed.length === all.length) return 'everybody';
  return allowed.map(([name]) => name).join(', ') || 'nobody';
}

describe('a post can be seen by', () => {
  it.each<{ visible: keyof typeof PostVisible; status: keyof typeof PostStatus; allowed: string }>([
    { visible: 'PUBLIC', status: 'NORMAL', allowed: 'everybody' },
    { visible: 'PUBLIC', status: 'SENSITIVE', allowed: 'everybody' },
    { visible: 'ONLY_FOLLOWERS', status: 'NORMAL', allowed: 'author, fan' },
    { visible: 'PRIVATE', status: 'NORMAL', allowed: 'author' },
    { visible: 'PRIVATE', status: 'RECYCLED_BY_AUTHOR', allowed: 'nobody' },
    { visible: 'PUBLIC', status: 'RECYCLED_BY_ADMIN', allowed: 'nobody' },
  ])('$allowed if its visibility is $visible and its status $status', ({ visible, status, allowed }) => {
    const post = { visible: PostVisible[visible], status: PostStatus[status] };
    expect(namesOf((reader) => checkPostVisibility(post, reader) === 'ok')).toEqual(allowed);
  });
});

describe('a post accepts comments from', () => {
  it.each<{ replyPerm: keyof typeof PostReplyPerm; allowed: string }>([
    { replyPerm: 'UNLIMITED', allowed: 'everybody' },
    { replyPerm: 'FOR_FOLLOWER', allowed: 'author, fan' },
    { replyPerm: 'FOR_FOLLOWING', allowed: 'author, followed by the author' },
    { replyPerm: 'FOR_SELF', allowed: 'author' },
  ])('$allowed if its reply permission is $replyPerm', ({ replyPerm, allowed }) => {
    const post = { replyPerm: PostReplyPerm[replyPerm] };
    expect(namesOf((reader) => checkCommentPermission(post, reader) === 'ok')).toEqual(allowed);
  });
});
