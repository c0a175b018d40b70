import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import type { Comment } from './Comment';
import { CommentMoreSheet } from './CommentMoreSheet';

/** What can be done about a comment besides answering it. True when it is gone. */
export async function openCommentMoreSheet(comment: Comment, postId: number): Promise<boolean> {
  const result = await showRoundedBottomSheet<{ isDeleted: true }>(
    <CommentMoreSheet comment={comment} postId={postId} />,
  );
  return result?.isDeleted === true;
}
