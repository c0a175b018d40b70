import { makeAutoObservable, runInAction } from 'mobx';
import { FeedComment } from '@/api/client/feed';
import type { CommentInfo, CommentSubInfo } from '@/api/schema/gen/feed/v1/feed_pb';
import type { EntityStore } from '@/app/sync/EntityStore';
import { nextTimestamp } from '@/app/sync/logicalClock';
import { type Comment, createComment, createReply } from './Comment';

/** What a new thread starts with. */
interface ThreadData {
  info: CommentInfo;
  /** When `info` was requested, as a timestamp from `nextTimestamp`. */
  requestedAt: number;
  /**
   * Replies that the user sent before the request. They may be missing from `info`, which contains only the
   * first replies.
   */
  ownReplyIds: readonly number[];
}

/**
 * A comment with its replies. The server sends the first replies with the comment, and the others in pages.
 */
export class CommentThread {
  /** The id of the comment. */
  readonly id: number;
  /** The ids of the loaded replies. */
  replyIds: readonly number[];
  /** The number of all replies on the server, loaded or not. */
  readonly replyCount: number;
  readonly requestedAt: number;
  isLoading = false;
  /** The cursor of the next page of replies. Undefined after the last page. */
  private nextCursor?: number = 0;

  constructor(
    private readonly comments: EntityStore<number, Comment>,
    private readonly postId: number,
    { info, requestedAt, ownReplyIds }: ThreadData,
  ) {
    this.id = info.commentId;
    this.requestedAt = requestedAt;
    comments.merge(this.id, createComment(info), requestedAt);
    const firstReplyIds = this.storeReplies(info.subList, requestedAt);
    this.replyIds = [...new Set([...ownReplyIds, ...firstReplyIds])];
    this.replyCount = info.subCount;
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get hasMore(): boolean {
    return this.nextCursor !== undefined && this.replyCount > this.replyIds.length;
  }

  /** Loads the next page of replies. If the request fails, the next call requests the same page. */
  async loadMore(): Promise<void> {
    if (this.isLoading || !this.hasMore) return;
    this.isLoading = true;
    const page = await this.loadPage(this.nextCursor!);
    runInAction(() => {
      this.isLoading = false;
      if (!page) return;
      this.replyIds = [...new Set([...this.replyIds, ...page.replyIds])];
      this.nextCursor = page.nextCursor;
    });
  }

  /**
   * Loads more pages until there are `count` replies. Stops early if a page adds no replies, for example
   * because the request failed.
   */
  async loadAtLeast(count: number): Promise<void> {
    let hasLoadedReplies = true;
    while (hasLoadedReplies && this.replyIds.length < count) {
      const countBefore = this.replyIds.length;
      await this.loadMore();
      hasLoadedReplies = this.replyIds.length > countBefore;
    }
  }

  /**
   * Searches for a reply in the pages that aren't loaded yet, and adds the reply above the others. Resolves
   * to false if the reply doesn't exist, or if `isNeeded` returns false.
   */
  async findReply(replyId: number, isNeeded: () => boolean): Promise<boolean> {
    let cursor = this.hasMore ? this.nextCursor : undefined;
    while (cursor !== undefined && isNeeded()) {
      const page = await this.loadPage(cursor);
      if (page?.replyIds.includes(replyId) && isNeeded()) {
        runInAction(() => {
          this.replyIds = [replyId, ...this.replyIds];
        });
        return true;
      }
      cursor = page?.nextCursor;
    }
    return false;
  }

  private async loadPage(cursor: number): Promise<{ replyIds: number[]; nextCursor?: number } | undefined> {
    const requestedAt = nextTimestamp();
    const page = await FeedComment.getCommentSubList(this.id, this.postId, cursor);
    if (!page) return undefined;
    return { replyIds: this.storeReplies(page.list, requestedAt), nextCursor: page.last || undefined };
  }

  /** Puts the replies into the store that all threads share, and returns their ids. */
  private storeReplies(replies: readonly CommentSubInfo[], requestedAt: number): number[] {
    for (const reply of replies) this.comments.merge(reply.subCommentId, createReply(reply), requestedAt);
    return replies.map(({ subCommentId }) => subCommentId);
  }
}
