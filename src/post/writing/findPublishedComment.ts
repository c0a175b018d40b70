import { FeedComment } from '@/api/client/feed';
import { canBeAfter } from '@/app/serverTimeLabels';
import { photoKey } from '@/app/sync/photoKey';
import { requireReply } from '@/app/sync/requireReply';
import { type Comment, createComment, createReply } from '../comments/Comment';
import type { CommentInput } from './CommentInput';

/** Finds a comment that was published although the server's answer got lost. */
export async function findPublishedComment(
  { postId, replyId, content, image = '' }: CommentInput,
  authorId: number,
  since: number,
): Promise<Comment | undefined> {
  const candidates = replyId ? repliesTo(replyId, postId) : commentsSince(since, postId);
  for await (const candidate of candidates) {
    const isSame =
      candidate.author?.userId === authorId &&
      candidate.content === content &&
      photoKey(candidate.image) === photoKey(image) &&
      canBeAfter(candidate.releaseTime, since);
    if (isSame) return candidate;
  }
  return undefined;
}

/**
 * Yields all comments since the given time. The server lists the newest comments first, so the search ends at
 * the first older comment.
 */
async function* commentsSince(since: number, postId: number): AsyncGenerator<Comment> {
  for await (const comment of threadsOf(postId)) {
    if (!canBeAfter(comment.releaseTime, since)) return;
    yield createComment(comment);
  }
}

/**
 * Yields the replies to a comment or to another reply. All of them belong to the same thread, so the search
 * ends with that thread. Searching all comments would take too long, because a post can have thousands, and
 * the user is waiting.
 */
async function* repliesTo(targetId: number, postId: number): AsyncGenerator<Comment> {
  for await (const { commentId, subCount } of threadsOf(postId)) {
    // Newer comments have higher ids, so a thread that started later can't contain the target.
    if (commentId > targetId) continue;
    let isInThread = commentId === targetId;
    if (subCount > 0) {
      for await (const reply of allRepliesIn(commentId, postId)) {
        isInThread ||= reply.subCommentId === targetId;
        if (reply.replyId === targetId) yield createReply(reply);
      }
    }
    if (isInThread) return;
  }
}

const threadsOf = (postId: number) =>
  itemsOf((last) => FeedComment.getCommentList(postId, last, { unanswered: 'throw' }));

const allRepliesIn = (commentId: number, postId: number) =>
  itemsOf((last) => FeedComment.getCommentSubList(commentId, postId, last, { unanswered: 'throw' }));

/** Yields the items of all pages. Loads the next page only when the caller has read the previous one. */
async function* itemsOf<Item>(
  loadPage: (last: number) => Promise<{ list: Item[]; last: number } | undefined>,
) {
  let last = 0;
  do {
    const page = requireReply(await loadPage(last));
    yield* page.list;
    last = page.list.length > 0 ? page.last : 0;
  } while (last !== 0);
}
