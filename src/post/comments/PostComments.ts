import { makeAutoObservable, observable, runInAction, when } from 'mobx';
import { FeedComment } from '@/api/client/feed';
import type { CommentInfo, CommentSubInfo } from '@/api/schema/gen/feed/v1/feed_pb';
import { type Choices, COMMIT_DELAY, choicesOf } from '@/app/choices/Choices';
import { KEPT, nextTimestamp } from '@/app/choices/logicalClock';
import type { Services } from '@/app/services';
import { relativeTimeText } from '@/app/timeLabels';
import { serverNow } from '@/device/serverClock';
import type { PostStore } from '@/feed/store/PostStore';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { PagedList, pagesOf } from '@/ui_kit/lists/PagedList';
import { type Comment, showLike } from './Comment';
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
  private first: CommentThread[] = [];
  private removed: number[] = [];
  /** The user's new replies, by the comment that they stand under, with the timestamp since when the server has them. */
  private readonly replied: { commentId: number; info: CommentSubInfo; since: number; written: number }[] =
    [];
  /** The newest by their ids. Those of a list that comes anew show only once all its pages are there. */
  private readonly made = new Map<number, CommentThread>();
  private writtenId?: number = undefined;
  /** The comment that the user came for, until it is found. */
  private soughtId?: number = undefined;
  private readonly posts: PostStore;
  private readonly choices: Choices;
  private readonly stopFollowing: () => void;
  private timer?: ReturnType<typeof setTimeout>;

  constructor(
    services: Services,
    readonly postId: number,
  ) {
    this.posts = postStoreOf(services);
    this.choices = choicesOf(services);
    const pages = pagesOf(
      (last = 0) => FeedComment.getCommentList(postId, last),
      ({ list, last }, cursor, asked) => {
        const hasNext = last !== 0 && list.length >= (cursor ? 1 : FULL_PAGE);
        return { items: list.map((info) => this.threadOf(info, asked)), next: hasNext ? last : undefined };
      },
    );
    this.list = new PagedList({
      ...pages,
      load: async (cursor) => {
        const page = await pages.load(cursor);
        await Promise.all(page?.items.map(this.unfoldAsBefore) ?? []);
        return page;
      },
      key: ({ comment }) => comment.id,
      arrange: (threads) => this.arrange(threads),
    });
    makeAutoObservable<this, 'first' | 'removed'>(
      this,
      { first: observable, removed: observable },
      { autoBind: true, deep: false },
    );
    // Tells at once of what the server hasn't heard yet.
    this.stopFollowing = this.choices.follow('commentLike', (commentId, like, isRefused) => {
      this.showLike(commentId, like);
      if (isRefused) void this.lookFor(commentId);
    });
  }

  repliesOf({ replies }: CommentThread): Comment[] {
    return replies.filter((reply) => this.isShown(reply));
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
    const threads = list.items.filter(({ comment }) => comment.id < commentId);
    const isSought = () => this.soughtId === commentId;
    await Promise.all(
      threads.map(async (thread) => {
        if (await thread.findReply(commentId, isSought)) this.bringCommentToTop(commentId);
      }),
    );
  }

  like(comment: Comment): void {
    void this.choices.choose('commentLike', comment.id, !comment.like, comment.like, COMMIT_DELAY);
  }

  /** The user's new comment on the post. For the same words twice in a row the server has one. */
  add(info: CommentInfo): void {
    if (this.list.items.some(({ comment }) => comment.id === info.commentId)) return;
    this.writtenId = info.commentId;
    this.first.unshift(this.threadOf(info));
    this.posts.countComments(this.postId, 1);
  }

  /** The user's new reply to a comment or to one of its replies. */
  addReply(answered: Pick<Comment, 'id'>, info: CommentSubInfo): void {
    this.writtenId = info.subCommentId;
    const thread = this.threadWith(answered.id);
    const [since, written] = [nextTimestamp(), serverNow()];
    if (thread) this.replied.push({ commentId: thread.comment.id, info, since, written });
    for (const one of this.withNewest(thread)) one.add(info);
    this.posts.countComments(this.postId, 1);
  }

  /** True once for what the user has just written: wherever he has scrolled, he sees it arrive. */
  takeWritten({ id }: Comment): boolean {
    if (this.writtenId !== id) return false;
    this.writtenId = undefined;
    return true;
  }

  /** A comment takes the replies to it along. */
  remove(comment: Comment): void {
    const thread = this.threadWith(comment.id);
    if (!thread) return;
    this.removed.push(comment.id);
    if (thread.comment.id === comment.id) {
      this.posts.countComments(this.postId, -1 - thread.replyCount);
    } else {
      thread.remove(comment);
      this.posts.countComments(this.postId, -1);
    }
  }

  /** The server refuses something about a comment: that may be gone, and so may its post. */
  async lookFor(commentId: number): Promise<void> {
    const thread = this.threadWith(commentId);
    if (!thread) return;
    void this.posts.loadDetail(this.postId, true);
    if (!(await this.list.renew())) return;
    runInAction(() => {
      this.first = this.first.filter(({ comment }) => comment.id !== thread.comment.id);
    });
  }

  close(): void {
    this.soughtId = undefined;
    clearTimeout(this.timer);
    this.stopFollowing();
  }

  /** What the user came for and what he has written here stand before all others. */
  private arrange(threads: readonly CommentThread[]): CommentThread[] {
    const latest = (thread: CommentThread) => threads.find(({ comment }) => comment.id === thread.comment.id);
    const first = this.first.map((thread) => latest(thread) ?? thread);
    return [...new Set([...first, ...threads])].filter(({ comment }) => this.isShown(comment));
  }

  private isShown({ id, author }: Comment): boolean {
    return !this.isRemoved(id) && !this.posts.people.isHidden(author?.userId ?? 0);
  }

  /** It may take the place of one in which the user has just answered something. */
  private threadOf(info: CommentInfo, asked = nextTimestamp()): CommentThread {
    const thread = new CommentThread(this.postId, info, asked, this.choices);
    this.made.set(info.commentId, thread);
    for (const { commentId, info: reply, since, written } of this.replied) {
      if (commentId !== info.commentId || this.isRemoved(reply.subCommentId)) continue;
      thread.add({ ...reply, releaseTime: relativeTimeText(written) }, since > asked);
    }
    return thread;
  }

  /** Whoever has opened more replies to a comment goes on reading them when all comes anew. */
  private async unfoldAsBefore(thread: CommentThread): Promise<void> {
    const before = this.threadWith(thread.comment.id);
    if (before) await thread.unfold(before.replies.length);
  }

  /** Perhaps on an earlier visit, of which the server hasn't heard yet. */
  private isRemoved(id: number): boolean {
    return this.removed.includes(id) || this.choices.latest('commentDeletion', id, false, KEPT);
  }

  private bringCommentToTop(commentId: number): boolean {
    const thread = this.threadWith(commentId);
    if (!thread) return false;
    runInAction(() => {
      this.soughtId = undefined;
      this.first = [thread, ...this.first.filter(({ comment }) => comment.id !== thread.comment.id)];
      this.highlightedId = commentId;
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
    return this.list.items.find(({ comment, replies }) =>
      [comment, ...replies].some(({ id }) => id === commentId),
    );
  }

  /** What is shown, and what may be about to take its place. */
  private withNewest(thread: CommentThread | undefined): Iterable<CommentThread> {
    return thread ? new Set([thread, this.made.get(thread.comment.id)!]) : [];
  }

  private showLike(commentId: number, like: boolean): void {
    for (const { comment, replies } of this.withNewest(this.threadWith(commentId))) {
      const liked = [comment, ...replies].find(({ id }) => id === commentId);
      if (liked) showLike(liked, like);
    }
  }
}
