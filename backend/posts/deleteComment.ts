import type { WithNotices } from '../notices/notices';
import type { Comment } from './posts';

/** Deletes a comment with its replies, and removes the notices about them. */
export function deleteComment({ posts, notices }: WithNotices, comment: Comment): void {
  for (const { author, id } of [comment, ...posts.repliesTo(comment)])
    notices.remove({ kind: 'reply', from: author, about: id });
  posts.deleteComment(comment);
}
