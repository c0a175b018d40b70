import { makeAutoObservable, runInAction } from 'mobx';
import { FeedComment } from '@/api/client/feed';
import type { CommentInfo, CommentSubInfo } from '@/api/schema/gen/feed/v1/feed_pb';
import type { EntityStore } from '@/app/sync/EntityStore';
import { nextTimestamp } from '@/app/sync/logicalClock';
import { type Comment, commentOf, replyOf } from './Comment';

/** A comment on the post with the replies under it, by their ids. The first of them come along, the others page by page. */
export class CommentThread {
  readonly id: number;
  replies: readonly number[];
  /** All that the server had when it was asked, shown or not. */
  readonly replyCount: number;
  loading = false;
  /** Where the next page of replies begins; without it there is none. */
  private nextCursor?: number = 0;

  constructor(
    private readonly postId: number,
    info: CommentInfo,
    readonly requestedAt: number,
    private readonly comments: EntityStore<number, Comment>,
    /** Those of the user's own that the server had by then: they may be too far down to come along. */
    written: readonly number[],
  ) {
    this.id = info.commentId;
    comments.merge(this.id, commentOf(info), requestedAt);
    this.replies = [...new Set([...written, ...this.mergeReplies(info.subList, requestedAt)])];
    this.replyCount = info.subCount;
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get hasMore(): boolean {
    return this.nextCursor !== undefined && this.replyCount > this.replies.length;
  }

  /** A page that could not be had is asked for again next time. */
  async loadMore(): Promise<void> {
    if (this.loading || !this.hasMore) return;
    this.loading = true;
    const page = await this.loadPage(this.nextCursor!);
    runInAction(() => {
      this.loading = false;
      if (!page) return;
      this.replies = [...new Set([...this.replies, ...page.replies])];
      this.nextCursor = page.nextCursor;
    });
  }

  /** Shows at least so many replies, as far as they can be had. */
  async unfold(count: number): Promise<void> {
    for (let known = -1; known < this.replies.length && this.replies.length < count; ) {
      known = this.replies.length;
      await this.loadMore();
    }
  }

  /** One that is further down comes before the others. True when it is here, as long as somebody seeks it. */
  async findReply(replyId: number, isSought: () => boolean): Promise<boolean> {
    let next = this.hasMore ? this.nextCursor : undefined;
    while (next !== undefined && isSought()) {
      const page = await this.loadPage(next);
      if (page?.replies.includes(replyId) && isSought()) {
        runInAction(() => {
          this.replies = [replyId, ...this.replies];
        });
        return true;
      }
      next = page?.nextCursor;
    }
    return false;
  }

  private async loadPage(cursor: number): Promise<{ replies: number[]; nextCursor?: number } | undefined> {
    const requestedAt = nextTimestamp();
    const page = await FeedComment.getCommentSubList(this.id, this.postId, cursor);
    return page && { replies: this.mergeReplies(page.list, requestedAt), nextCursor: page.last || undefined };
  }

  private mergeReplies(replies: readonly CommentSubInfo[], requestedAt: number): number[] {
    for (const reply of replies) this.comments.merge(reply.subCommentId, replyOf(reply), requestedAt);
    return replies.map(({ subCommentId }) => subCommentId);
  }
}
