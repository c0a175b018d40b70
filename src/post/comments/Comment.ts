import { observable } from 'mobx';
import type { CommentAuthor, CommentInfo, CommentSubInfo } from '@/api/schema/gen/feed/v1/feed_pb';

/** A comment on a post, or a reply to one: both are shown, liked and answered alike. */
export interface Comment
  extends Pick<
    CommentInfo,
    'author' | 'content' | 'image' | 'mentions' | 'releaseTime' | 'ipRegion' | 'like' | 'likeCount'
  > {
  readonly id: number;
  /** Of a reply: whom it answers. */
  readonly answered?: CommentAuthor;
  readonly likedByAuthor?: boolean;
}

export const commentOf = (info: CommentInfo): Comment => shallow({ ...info, id: info.commentId });

export function replyOf(info: CommentSubInfo): Comment {
  const { subCommentId: id, user: author, replyUser } = info;
  // Who goes on after his own words answers nobody.
  const answered = replyUser?.userId === author?.userId ? undefined : replyUser;
  return shallow({ ...info, id, author, answered });
}

/** A like draws the comment's own row anew, and nothing else. */
const shallow = (comment: Comment): Comment => observable(comment, {}, { deep: false });

export function showLike(comment: Comment, like: boolean): void {
  if (comment.like === like) return;
  comment.like = like;
  comment.likeCount += like ? 1 : -1;
}
