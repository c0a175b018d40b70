import { retryOnReconnect } from '@/api/client/retryOnReconnect';
import type { PostStore } from './PostStore';

/**
 * Checks with the server whether posts still exist and the user may still see them. Each page that shows
 * stored copies of posts, such as a chat, has its own instance. An instance checks each post only once.
 */
export class PostRevalidator {
  private readonly checkedIds = new Set<number>();

  constructor(
    private readonly posts: PostStore,
    private readonly signal: AbortSignal,
  ) {}

  /** Call this when the page shows a stored copy of the post. */
  async revalidate(postId: number): Promise<void> {
    if (postId === 0 || this.signal.aborted || this.checkedIds.has(postId)) return;
    this.checkedIds.add(postId);
    const hasAnswer = await this.posts.loadDetail(postId, { silent: true });
    if (hasAnswer) return;
    this.checkedIds.delete(postId);
    retryOnReconnect(() => void this.revalidate(postId));
  }
}
