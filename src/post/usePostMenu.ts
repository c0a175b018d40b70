import { useClose } from '@/app/navigation/useLayer';
import { openPostMoreSheet } from '@/feed/more/openPostMoreSheet';
import type { Post } from '@/feed/store/Post';

/**
 * Returns a function that opens the menu of a post on the post's own page. If the user deletes the post, the
 * page closes.
 */
export function usePostMenu(post: Post | undefined): () => Promise<void> {
  const close = useClose<{ isDelete: true }>();
  return async () => {
    const result = post && (await openPostMoreSheet({ post }));
    if (result?.isDelete) close(result);
  };
}
