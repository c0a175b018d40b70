import { retryOnReconnect } from '@/api/client/untilReachable';
import type { PostStore } from './PostStore';

/** For a page that shows what posts were, as a chat does with those that were shared: finds out once what has become of each. */
export class PostRevalidator {
  private readonly requested = new Set<number>();

  constructor(
    private readonly posts: PostStore,
    private readonly signal: AbortSignal,
  ) {}

  /** Without an answer it asks again when the copy is next drawn, or once the server can be reached. */
  async revalidate(postId: number): Promise<void> {
    if (postId === 0 || this.signal.aborted || this.requested.has(postId)) return;
    this.requested.add(postId);
    if (await this.posts.loadDetail(postId, true)) return;
    this.requested.delete(postId);
    retryOnReconnect(() => void this.revalidate(postId));
  }
}
