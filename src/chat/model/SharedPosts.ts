import { observable, runInAction } from 'mobx';
import { FeedPost } from '@/api/client/feed';
import type { Services } from '@/app/services';
import { postStoreOf } from '@/feed/store/postStoreOf';

/** The posts that were shared in a chat. Since then their authors may have deleted them, or keep them to themselves. */
export class SharedPosts {
  /** Those that were asked for, and whether the server has something of them. */
  private readonly asked = observable.map<number, boolean>();

  constructor(private readonly services: Services) {}

  async fetch(postId: number): Promise<void> {
    if (postId === 0 || this.asked.has(postId)) return;
    runInAction(() => this.asked.set(postId, true));
    const onMissing = () => runInAction(() => this.asked.set(postId, false));
    const posts = postStoreOf(this.services);
    const detail = await posts.loadDetail(FeedPost.getDetail(postId, onMissing, true));
    // Without an answer, the card asks again when it is next drawn.
    if (!detail && this.asked.get(postId)) runInAction(() => this.asked.delete(postId));
  }

  isShown(postId: number): boolean {
    return this.asked.get(postId) !== false && postStoreOf(this.services).isShown(postId);
  }
}
