import { makeAutoObservable, observable, runInAction } from 'mobx';
import { FeedComment } from '@/api/client/feed';
import type { CommentInfo, CommentSubInfo } from '@/api/schema/gen/feed/v1/feed_pb';
import { type Comment, commentOf, replyOf } from './Comment';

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
  ) {
    this.comment = commentOf(info);
    this.replies = info.subList.map(replyOf);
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
      const page = await FeedComment.getCommentSubList(this.comment.id, this.postId, this.next!);
      runInAction(() => {
        if (!page) return;
        const known = new Set(this.replies.map(({ id }) => id));
        this.replies.push(...page.list.map(replyOf).filter(({ id }) => !known.has(id)));
        this.next = page.last || undefined;
      });
    } finally {
      runInAction(() => {
        this.loading = false;
      });
    }
  }

  /** One that the user has just written stands before the others. */
  add(info: CommentSubInfo): void {
    this.replies.unshift(replyOf(info));
    this.replyCount++;
  }

  remove(reply: Comment): void {
    this.replies = this.replies.filter(({ id }) => id !== reply.id);
    this.replyCount--;
  }
}
