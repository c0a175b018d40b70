import { makeAutoObservable, observable, runInAction } from 'mobx';
import { FeedComment } from '@/api/client/feed';
import type { CommentInfo, CommentSubInfo } from '@/api/schema/gen/feed/v1/feed_pb';
import type { Choices } from '@/app/choices/Choices';
import { nextTimestamp } from '@/app/choices/logicalClock';
import { type Comment, commentOf, replyOf, showLike } from './Comment';

/** A comment on the post with the replies under it. The first of them come along, the others page by page. */
export class CommentThread {
  readonly comment: Comment;
  replies: Comment[];
  /** All that the server has, shown or not. */
  replyCount: number;
  loading = false;
  /** Where the next page of replies begins; without it there is none. */
  private next?: number = 0;

  constructor(
    private readonly postId: number,
    info: CommentInfo,
    asked: number,
    private readonly choices: Choices,
  ) {
    this.comment = this.asLiked(commentOf(info), asked);
    this.replies = info.subList.map((reply) => this.asLiked(replyOf(reply), asked));
    this.replyCount = info.subCount;
    makeAutoObservable(this, { replies: observable }, { autoBind: true, deep: false });
  }

  get hasMore(): boolean {
    return this.next !== undefined && this.replyCount > this.replies.length;
  }

  /** A page that could not be had is asked for again next time. */
  async loadMore(): Promise<void> {
    if (this.loading || !this.hasMore) return;
    this.loading = true;
    try {
      const asked = nextTimestamp();
      const page = await FeedComment.getCommentSubList(this.comment.id, this.postId, this.next!);
      runInAction(() => {
        if (!page) return;
        const known = new Set(this.replies.map(({ id }) => id));
        const replies = page.list.map((reply) => this.asLiked(replyOf(reply), asked));
        this.replies.push(...replies.filter(({ id }) => !known.has(id)));
        this.next = page.last || undefined;
      });
    } finally {
      runInAction(() => {
        this.loading = false;
      });
    }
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
    let next = this.hasMore ? this.next : undefined;
    while (next !== undefined && isSought()) {
      const asked = nextTimestamp();
      const page = await FeedComment.getCommentSubList(this.comment.id, this.postId, next);
      const found = page?.list.find(({ subCommentId }) => subCommentId === replyId);
      if (found && isSought()) {
        runInAction(() => void this.replies.unshift(this.asLiked(replyOf(found), asked)));
        return true;
      }
      next = page?.last || undefined;
    }
    return false;
  }

  /** One that the user has written stands before the others, also while the server doesn't count it yet. */
  add(info: CommentSubInfo, isNew = true): void {
    // What the server tells of it is newer: others may have liked it.
    const told = this.replies.find(({ id }) => id === info.subCommentId);
    this.replies = [told ?? replyOf(info), ...this.replies.filter((reply) => reply !== told)];
    if (isNew) this.replyCount++;
  }

  remove(reply: Comment): void {
    this.replies = this.replies.filter(({ id }) => id !== reply.id);
    this.replyCount--;
  }

  /** The user may have liked it since the server was asked. */
  private asLiked(comment: Comment, asked: number): Comment {
    showLike(comment, this.choices.latest('commentLike', comment.id, comment.like, asked));
    return comment;
  }
}
