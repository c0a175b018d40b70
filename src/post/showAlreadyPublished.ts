import type { PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import { t } from '@/app/texts/texts';
import { openPostPage } from '@/feed/store/postNavigation';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';

interface EarlierPost {
  content: string;
  postId: number;
  type: PostType;
  commentId?: number;
}

/**
 * Tells the user that a post or comment was published although the server's answer got lost. The user has
 * changed or discarded its draft since, so they must decide whether to keep the published version. The dialog
 * can't be overlooked: only its buttons close it.
 */
export async function showAlreadyPublished({ content, postId, type, commentId }: EarlierPost): Promise<void> {
  const texts = { title: t('earlierPostFound'), confirmText: t('viewDetails'), cancelText: t('gotIt') };
  if (await showConfirmDialog({ ...texts, content, barrierDismissible: false }))
    void openPostPage(postId, type, commentId);
}
