import { retryOnReconnect } from '@/api/client/untilReachable';
import type { PostStore } from './PostStore';

/**
 * For pages that show copies of posts, such as cards in a chat: checks once per page whether each post still
 * exists and may still be seen.
 */
export class PostRevalidator {
  private readonly requested = new Set<number>();

  constructor(
    private readonly posts: PostStore,
    private readonly signal: AbortSignal,
  ) {}

  /**
   * If the server can't be reached, the check is repeated when the copy is next rendered or the connection is
   * back.
   */
  async revalidate(postId: number): Promise<void> {
    if (postId === 0 || this.signal.aborted || this.requested.has(postId)) return;
    this.requested.add(postId);
    if (await this.posts.loadDetail(postId, true)) return;
    this.requested.delete(postId);
    retryOnReconnect(() => void this.revalidate(postId));
  }
}
