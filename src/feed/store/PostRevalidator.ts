import { retryOnReconnect } from '@/api/client/retryOnReconnect';
import type { PostStore } from './PostStore';

/**
 * Checks with the server whether posts still exist and the user may still see them. Pages that show copies of
 * posts need this, such as a chat with post cards. Each page has its own instance, which checks each post
 * only once.
 */
export class PostRevalidator {
  private readonly checkedIds = new Set<number>();

  constructor(
    private readonly posts: PostStore,
    private readonly signal: AbortSignal,
  ) {}

  /** Call this whenever a copy of the post is rendered. */
  async revalidate(postId: number): Promise<void> {
    if (postId === 0 || this.signal.aborted || this.checkedIds.has(postId)) return;
    this.checkedIds.add(postId);
    const hasAnswer = await this.posts.loadDetail(postId, { silent: true });
    if (hasAnswer) return;
    this.checkedIds.delete(postId);
    retryOnReconnect(() => void this.revalidate(postId));
  }
}
