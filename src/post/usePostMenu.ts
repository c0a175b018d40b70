import { useClose } from '@/app/navigation/useLayer';
import { openPostMoreSheet } from '@/feed/more/openPostMoreSheet';
import type { Post } from '@/feed/store/Post';

/**
 * Returns a function that opens the menu of a post on the post's own page. The page closes if the user deletes
 * the post.
 */
export function usePostMenu(post: Post | undefined): () => Promise<void> {
  const close = useClose<{ isDelete: true }>();
  return async () => {
    const result = post && (await openPostMoreSheet({ post }));
    if (result?.isDelete) close(result);
  };
}
