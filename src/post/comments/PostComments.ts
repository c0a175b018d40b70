import { makeAutoObservable, runInAction, when } from 'mobx';
import { FeedComment } from '@/api/client/feed';
import type { CommentInfo, CommentSubInfo } from '@/api/schema/gen/feed/v1/feed_pb';
import type { Services } from '@/app/services';
import type { EntityStore } from '@/app/sync/EntityStore';
import { nextTimestamp } from '@/app/sync/logicalClock';
import { MUTATION_DEBOUNCE_MS, type MutationQueue, mutationQueueOf } from '@/app/sync/MutationQueue';
import { relativeTimeText } from '@/app/timeLabels';
import { serverNow } from '@/device/serverClock';
import type { PostStore } from '@/feed/store/PostStore';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { PagedList, pagedListOptions } from '@/ui_kit/lists/PagedList';
import { type Comment, commentStoreOf, replyOf } from './Comment';
import { CommentThread } from './CommentThread';

/** A first page with fewer comments holds all there are, whatever its cursor says. */
const FULL_PAGE = 10;
/** In ms. */
const HIGHLIGHTED = 2000;

/** What is said about one post, for the page that shows it. */
export class PostComments {
  readonly list: PagedList<CommentThread>;
  /** The comment that the user came for, for as long as it catches the eye. */
  highlightedId?: number = undefined;
  private first: readonly CommentThread[] = [];
  /** The user's new replies, the latest first, with the threads in which they stand before the others. */
  private replied: readonly { id: number; threadId: number; since: number; written: number }[] = [];
  /** The list scrolls to this comment as soon as it is rendered. */
  scrollTargetId?: number = undefined;
  /** The comment that the user came for, until it is found. */
  private soughtId?: number = undefined;
  private readonly posts: PostStore;
  private readonly mutationQueue: MutationQueue;
  private readonly comments: EntityStore<number, Comment>;
  private readonly unsubscribe: () => void;
  private timer?: ReturnType<typeof setTimeout>;

  constructor(
    services: Services,
    readonly postId: number,
  ) {
    this.posts = postStoreOf(services);
    this.mutationQueue = mutationQueueOf(services);
    this.comments = commentStoreOf(services);
    const options = pagedListOptions(
      (last = 0) => FeedComment.getCommentList(postId, last),
      ({ list, last }, cursor, requestedAt) => {
        const hasNext = last !== 0 && list.length >= (cursor ? 1 : FULL_PAGE);
        return {
          items: list.map((info) => this.threadOf(info, requestedAt)),
          nextCursor: hasNext ? last : undefined,
        };
      },
    );
    this.list = new PagedList({
      ...options,
      load: async (cursor) => {
        const page = await options.load(cursor);
        await Promise.all(page?.items.map(this.unfoldAsBefore) ?? []);
        return page;
      },
      key: ({ id }) => id,
      select: (threads) => this.selectThreads(threads),
    });
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
    this.unsubscribe = this.mutationQueue.subscribe('commentLike', (commentId, _, isRolledBack) => {
      if (isRolledBack) void this.lookFor(commentId);
    });
  }

  comment({ id }: CommentThread): Comment {
    return this.comments.get(id)!;
  }

  repliesOf(thread: CommentThread): Comment[] {
    return this.idsIn(thread).flatMap((id) => (this.isShown(id) ? this.comments.get(id)! : []));
  }

  /** Brings the named comment to the top, if it is among the newest or a reply to one of them. */
  async start(commentId = 0): Promise<void> {
    const { list } = this;
    this.soughtId = commentId;
    await list.start();
    if (!commentId) return;
    // Nobody sees a comment before its post. A first page that could not be had may come later, and the end of the list
    // may have asked for the next one.
    const isThere = () => this.posts.post(this.postId) !== undefined;
    const settled = () => when(() => isThere() && !list.failed && list.more !== 'loading');
    await settled();
    if (this.bringCommentToTop(commentId)) return;
    await list.loadMore();
    await settled();
    if (this.bringCommentToTop(commentId)) return;
    // A reply is younger than its comment. A busy post has hundreds of pages of them.
    const threads = list.items.filter(({ id }) => id < commentId);
    const isSought = () => this.soughtId === commentId;
    await Promise.all(
      threads.map(async (thread) => {
        if (await thread.findReply(commentId, isSought)) this.bringCommentToTop(commentId);
      }),
    );
  }

  like(comment: Comment): void {
    void this.mutationQueue.mutate(
      'commentLike',
      comment.id,
      !comment.like,
      comment.like,
      MUTATION_DEBOUNCE_MS,
    );
  }

  /** The user's new comment on the post. For the same words twice in a row the server has one. */
  add(info: CommentInfo): void {
    if (this.list.items.some(({ id }) => id === info.commentId)) return;
    this.scrollTargetId = info.commentId;
    this.first = [this.threadOf(info), ...this.first];
    this.posts.adjustCommentCount(this.postId, 1);
  }

  /** The user's new reply to a comment or to one of its replies. */
  addReply(replyTo: Pick<Comment, 'id'>, info: CommentSubInfo): void {
    const reply = replyOf(info);
    const { id } = reply;
    this.scrollTargetId = id;
    this.comments.merge(id, reply);
    const threadId = this.threadWith(replyTo.id)?.id;
    const [since, written] = [nextTimestamp(), serverNow()];
    if (threadId) this.replied = [{ id, threadId, since, written }, ...this.replied];
    this.posts.adjustCommentCount(this.postId, 1);
  }

  /** The thread that the list must render to scroll to a comment in it, wherever the user has scrolled. */
  get scrollTargetThread(): CommentThread | undefined {
    return this.scrollTargetId ? this.threadWith(this.scrollTargetId) : undefined;
  }

  clearScrollTarget(): void {
    this.scrollTargetId = undefined;
  }

  /** A comment takes the replies to it along. False when the server refuses. */
  async remove({ id }: Comment): Promise<boolean> {
    const thread = this.threadWith(id);
    const count = thread?.id === id ? 1 + this.replyCountOf(thread) : 1;
    if (!(await this.mutationQueue.mutate('commentDeletion', id, true, false))) return false;
    this.posts.adjustCommentCount(this.postId, -count);
    return true;
  }

  /** The server refuses a like: the comment may be gone, and so may its post. */
  private async lookFor(commentId: number): Promise<void> {
    const thread = this.threadWith(commentId);
    if (!thread) return;
    void this.posts.loadDetail(this.postId, true);
    if (!(await this.list.refetchLoaded())) return;
    runInAction(() => {
      this.first = this.first.filter(({ id }) => id !== thread.id);
    });
  }

  close(): void {
    this.soughtId = undefined;
    clearTimeout(this.timer);
    this.unsubscribe();
  }

  /** What the user came for and what he has written here stand before all others. */
  private selectThreads(threads: readonly CommentThread[]): CommentThread[] {
    const first = this.first.map((thread) => threads.find(({ id }) => id === thread.id) ?? thread);
    return [...new Set([...first, ...threads])].filter(({ id }) => this.isShown(id));
  }

  private isShown(id: number): boolean {
    const { isGone, author } = this.comments.get(id)!;
    return !isGone && !this.posts.people.isHidden(author?.userId ?? 0);
  }

  private threadOf(info: CommentInfo, requestedAt = nextTimestamp()): CommentThread {
    const replied = this.repliedIn(info.commentId);
    // The server puts times into words, and tells only of the first replies.
    for (const { id, written } of replied)
      this.comments.patch(id, { releaseTime: relativeTimeText(written) });
    const synced = replied.filter(({ since }) => since <= requestedAt).map(({ id }) => id);
    return new CommentThread(this.postId, info, requestedAt, this.comments, synced);
  }

  private repliedIn(threadId: number) {
    return this.replied.filter((reply) => reply.threadId === threadId && !this.isGone(reply.id));
  }

  private isGone(id: number): boolean {
    return this.comments.get(id)!.isGone;
  }

  private idsIn({ id, replies }: CommentThread): number[] {
    return [...new Set([...this.repliedIn(id).map((reply) => reply.id), ...replies])];
  }

  /** With those of which the server hadn't heard yet, and without those that are gone since. */
  replyCountOf({ id, requestedAt, replyCount, replies }: CommentThread): number {
    const unsynced = this.repliedIn(id).filter(({ since }) => since > requestedAt);
    return replyCount + unsynced.length - replies.filter(this.isGone).length;
  }

  /** Whoever has opened more replies to a comment goes on reading them when all comes anew. */
  private async unfoldAsBefore(thread: CommentThread): Promise<void> {
    const before = this.threadWith(thread.id);
    if (before) await thread.unfold(before.replies.length);
  }

  private bringCommentToTop(commentId: number): boolean {
    const thread = this.threadWith(commentId);
    if (!thread) return false;
    runInAction(() => {
      this.soughtId = undefined;
      this.first = [thread, ...this.first.filter(({ id }) => id !== thread.id)];
      this.highlightedId = commentId;
      this.scrollTargetId = commentId;
    });
    clearTimeout(this.timer);
    this.timer = setTimeout(() => {
      runInAction(() => {
        this.highlightedId = undefined;
      });
    }, HIGHLIGHTED);
    return true;
  }

  private threadWith(commentId: number): CommentThread | undefined {
    return this.list.items.find(
      (thread) => thread.id === commentId || this.idsIn(thread).includes(commentId),
    );
  }
}
