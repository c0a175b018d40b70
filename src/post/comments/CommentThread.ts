import { makeAutoObservable, runInAction } from 'mobx';
import { FeedComment } from '@/api/client/feed';
import type { CommentInfo, CommentSubInfo } from '@/api/schema/gen/feed/v1/feed_pb';
import type { EntityStore } from '@/app/sync/EntityStore';
import { nextTimestamp } from '@/app/sync/logicalClock';
import type { People } from '@/people/People';
import { type Comment, createComment, createReply } from './Comment';
import type { OwnReplies } from './OwnReplies';

/** What all threads of a post share. */
interface ThreadContext {
  readonly postId: number;
  readonly comments: EntityStore<number, Comment>;
  readonly ownReplies: OwnReplies;
  readonly people: People;
}

/**
 * A comment with its replies. The server sends the first replies with the comment, and the others in pages.
 */
export class CommentThread {
  /** The id of the comment. */
  readonly id: number;
  isLoading = false;
  /** The number of replies on the server when the comment was requested. */
  private readonly serverCount: number;
  /** The ids of the replies from `serverCount` that are loaded. */
  private loadedIds: readonly number[];
  /** The cursor of the next page of replies. Undefined after the last page. */
  private nextCursor?: number = 0;

  /** `requestedAt` is the timestamp from before the request for the comment. */
  constructor(
    private readonly context: ThreadContext,
    info: CommentInfo,
    readonly requestedAt: number,
  ) {
    this.id = info.commentId;
    this.serverCount = info.subCount;
    context.comments.merge(this.id, createComment(info), requestedAt);
    this.loadedIds = this.storeReplies(info.subList, requestedAt);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get comment(): Comment {
    return this.context.comments.get(this.id)!;
  }

  /** False if the comment was deleted, or if its author is hidden from lists. */
  get isVisible(): boolean {
    return this.isShown(this.comment);
  }

  /** The ids of the loaded replies. The user's own new ones come first. */
  get replyIds(): number[] {
    const { hasMore, newOwnIds, loadedIds } = this;
    const ownIds = this.context.ownReplies.in(this.id).map(({ id }) => id);
    // Once all replies are loaded, an older own reply that isn't among them has been deleted by somebody else.
    const existingIds = ownIds.filter((id) => hasMore || newOwnIds.includes(id) || loadedIds.includes(id));
    return [...new Set([...existingIds, ...loadedIds])];
  }

  /** The loaded replies, except for deleted ones and those by people who are hidden from lists. */
  get replies(): Comment[] {
    return this.replyIds.map((id) => this.context.comments.get(id)!).filter(this.isShown);
  }

  /**
   * The number of replies on the server, plus the replies that the user has written since the request, minus
   * deleted replies.
   */
  get replyCount(): number {
    const { comments } = this.context;
    const deletedIds = this.loadedIds.filter((id) => comments.get(id)!.isDeleted);
    return this.serverCount + this.newOwnIds.length - deletedIds.length;
  }

  /** The ids of the replies that the user has written since the request. `serverCount` doesn't include them. */
  private get newOwnIds(): number[] {
    const ownReplies = this.context.ownReplies.in(this.id);
    return ownReplies.filter(({ addedAt }) => addedAt > this.requestedAt).map(({ id }) => id);
  }

  /** Whether the server has replies that aren't loaded yet. */
  get hasMore(): boolean {
    return this.nextCursor !== undefined && this.serverCount > this.loadedIds.length;
  }

  /** Whether the thread consists of this comment or contains it as a loaded reply. */
  includes(commentId: number): boolean {
    return this.id === commentId || this.replyIds.includes(commentId);
  }

  /** Loads the next page of replies. If the request fails, the next call requests the same page. */
  async loadMore(): Promise<void> {
    if (this.isLoading || !this.hasMore) return;
    this.isLoading = true;
    const page = await this.loadPage(this.nextCursor!);
    runInAction(() => {
      this.isLoading = false;
      if (!page) return;
      const countedIds = page.replyIds.filter((id) => !this.newOwnIds.includes(id));
      this.loadedIds = [...new Set([...this.loadedIds, ...countedIds])];
      this.nextCursor = page.nextCursor;
    });
  }

  /**
   * Loads as many replies as an earlier version of the thread had. Stops early if a page adds no replies, for
   * example because the request failed.
   */
  async loadAsManyAs(earlier: CommentThread): Promise<void> {
    // If the earlier version was complete, the user's own new replies count as well. Otherwise, they may be
    // many pages below the loaded replies.
    const { length } = earlier.hasMore ? earlier.loadedIds : earlier.replyIds;
    let hasLoadedReplies = true;
    while (hasLoadedReplies && this.loadedIds.length < length) {
      const countBefore = this.loadedIds.length;
      await this.loadMore();
      hasLoadedReplies = this.loadedIds.length > countBefore;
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
          this.loadedIds = [replyId, ...this.loadedIds];
        });
        return true;
      }
      cursor = page?.nextCursor;
    }
    return false;
  }

  private isShown({ isDeleted, author }: Comment): boolean {
    return !isDeleted && !this.context.people.isHidden(author?.userId ?? 0);
  }

  private async loadPage(cursor: number): Promise<{ replyIds: number[]; nextCursor?: number } | undefined> {
    const requestedAt = nextTimestamp();
    const page = await FeedComment.getCommentSubList(this.id, this.context.postId, cursor);
    if (!page) return undefined;
    return { replyIds: this.storeReplies(page.list, requestedAt), nextCursor: page.last || undefined };
  }

  /** Puts the replies into the store that all threads share, and returns their ids. */
  private storeReplies(replies: readonly CommentSubInfo[], requestedAt: number): number[] {
    for (const reply of replies)
      this.context.comments.merge(reply.subCommentId, createReply(reply), requestedAt);
    return replies.map(({ subCommentId }) => subCommentId);
  }
}
