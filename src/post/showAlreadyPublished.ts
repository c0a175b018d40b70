import type { PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import { t } from '@/app/texts/texts';
import { openPostPage } from '@/feed/store/postNavigation';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';

interface EarlierPost {
  content: string;
  postId: number;
  type: PostType;
  /** Set if the published item is a comment, not a post. */
  commentId?: number;
}

/**
 * Tells the user that a post or comment was published although the server's answer got lost. The user has
 * changed or discarded the draft since, so they must decide whether to keep the published version.
 */
export async function showAlreadyPublished({ content, postId, type, commentId }: EarlierPost): Promise<void> {
  const wantsDetails = await showConfirmDialog({
    title: t('earlierPostFound'),
    content,
    confirmText: t('viewDetails'),
    cancelText: t('gotIt'),
    // Only the buttons close the dialog, so that the user can't overlook it.
    barrierDismissible: false,
  });
  if (wantsDetails) void openPostPage(postId, type, commentId);
}
