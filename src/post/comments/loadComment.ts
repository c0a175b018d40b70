import { when } from 'mobx';
import type { CommentThread } from './CommentThread';
import type { PostComments } from './PostComments';

/**
 * Loads more comments and replies until the comment with `commentId` is loaded. Searches only the first two
 * pages of comments, and the replies to the comments on these pages.
 */
export async function loadComment(
  comments: PostComments,
  commentId: number,
  signal: AbortSignal,
): Promise<void> {
  // Waits until all requests have finished. If one has failed, waits until a retry succeeds.
  const untilIdle = () => when(() => comments.isIdle);
  const isNeeded = () => !signal.aborted && comments.findThread(commentId) === undefined;
  await untilIdle();
  if (!isNeeded()) return;
  await comments.list.loadMore();
  await untilIdle();
  if (!isNeeded()) return;
  // A reply is newer than its comment, and newer comments have higher ids, so search only the threads with
  // lower ids. Searching all threads could load hundreds of pages.
  const olderThreads = comments.list.items.filter(({ id }) => id < commentId);
  await loadReply(olderThreads, commentId, signal);
}

/**
 * Searches all threads at the same time. Resolves when the reply is found, or when all threads have been
 * searched.
 */
function loadReply(threads: readonly CommentThread[], replyId: number, signal: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    let isFound = false;
    const isNeeded = () => !isFound && !signal.aborted;
    const searches = threads.map(async (thread) => {
      if (!(await thread.findReply(replyId, isNeeded))) return;
      isFound = true;
      resolve();
    });
    Promise.all(searches).then(() => resolve(), reject);
  });
}
