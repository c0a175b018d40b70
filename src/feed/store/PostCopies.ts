import { retryOnReconnect } from '@/api/client/untilReachable';
import type { PostStore } from './PostStore';

/** For a page that shows what posts were, as a chat does with those that were shared: finds out once what has become of each. */
export class PostCopies {
  private readonly asked = new Set<number>();

  constructor(
    private readonly posts: PostStore,
    private readonly signal: AbortSignal,
  ) {}

  /** Without an answer it asks again when the copy is next drawn, or once the server can be reached. */
  async check(postId: number): Promise<void> {
    if (postId === 0 || this.signal.aborted || this.asked.has(postId)) return;
    this.asked.add(postId);
    if (await this.posts.loadDetail(postId, true)) return;
    this.asked.delete(postId);
    retryOnReconnect(() => void this.check(postId));
  }
}
