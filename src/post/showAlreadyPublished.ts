import type { PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import { t } from '@/app/texts/texts';
import { openPostPage } from '@/feed/store/postHelpers';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';

interface Earlier {
  content: string;
  postId: number;
  type: PostType;
  commentId?: number;
}

/**
 * What somebody has changed or thrown away since, for want of an answer, is there after all. Only he knows whether it
 * is to stay, so he has to say that he has read this.
 */
export async function showAlreadyPublished({ content, postId, type, commentId }: Earlier): Promise<void> {
  const texts = { title: t('earlierPostFound'), confirmText: t('viewDetails'), cancelText: t('gotIt') };
  if (await showConfirmDialog({ ...texts, content, barrierDismissible: false }))
    void openPostPage(postId, type, commentId);
}
