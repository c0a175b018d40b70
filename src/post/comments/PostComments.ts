import { makeAutoObservable, runInAction } from 'mobx';
import { FeedComment } from '@/api/client/feed';
import type { CommentInfo, CommentSubInfo, GetCommentListReply } from '@/api/schema/gen/feed/v1/feed_pb';
import type { Services } from '@/app/services';
import type { EntityStore } from '@/app/sync/EntityStore';
import { nextTimestamp } from '@/app/sync/logicalClock';
import { MUTATION_DEBOUNCE_MS, type MutationQueue, mutationQueueOf } from '@/app/sync/MutationQueue';
import type { PostStore } from '@/feed/store/PostStore';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { PagedList } from '@/ui_kit/lists/PagedList';
import type { Page } from '@/ui_kit/lists/PageFetcher';
import { pagedListOptions } from '@/ui_kit/lists/pagedListOptions';
import { type Comment, commentStoreOf, createReply } from './Comment';
import { CommentThread } from './CommentThread';
import { loadComment } from './loadComment';
import { OwnReplies } from './OwnReplies';
import { TopThreads } from './TopThreads';

/** If the first page has fewer comments, there are no others, even if the server sends a cursor. */
const MIN_FULL_PAGE = 10;
const HIGHLIGHT_MS = 2000;

/**
 * The comments of a post. They are listed as threads: a comment with its replies. The user's new comments
 * appear immediately, above those from the server.
 */
export class PostComments {
  readonly list: PagedList<CommentThread>;
  /** The comment that the user has opened from a notification. It is highlighted for a moment. */
  highlightedId?: number = undefined;
  /** The list scrolls to this comment as soon as the comment is rendered. */
  scrollTargetId?: number = undefined;
  /** Aborted when the page closes, or when another notification leads to a different comment. */
  private search = new AbortController();
  private readonly topThreads = new TopThreads();
  private readonly comments: EntityStore<number, Comment>;
  private readonly ownReplies: OwnReplies;
  private readonly posts: PostStore;
  private readonly mutationQueue: MutationQueue;
  private readonly stopLikeListener: () => void;
  private highlightTimer?: ReturnType<typeof setTimeout>;

  constructor(
    services: Services,
    readonly postId: number,
  ) {
    this.posts = postStoreOf(services);
    this.mutationQueue = mutationQueueOf(services);
    this.comments = commentStoreOf(services);
    this.ownReplies = new OwnReplies(this.comments);
    this.list = this.createList();
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
    this.stopLikeListener = this.mutationQueue.onRefused('commentLike', this.reloadAfterRefusedLike);
  }

  /**
   * The thread that contains the scroll target. The virtual list must render this thread even if it is far
   * outside the viewport.
   */
  get scrollTargetThread(): CommentThread | undefined {
    return this.scrollTargetId ? this.findThread(this.scrollTargetId) : undefined;
  }

  clearScrollTarget(): void {
    this.scrollTargetId = undefined;
  }

  /**
   * Loads the comments. The comment with `commentId` moves to the top if it is on the first two pages, or if
   * it replies to a comment on these pages.
   */
  async load(commentId = 0): Promise<void> {
    this.search.abort();
    this.search = new AbortController();
    const { signal } = this.search;
    await this.list.start();
    if (!commentId) return;
    await loadComment(this, commentId, signal);
    if (!signal.aborted) this.highlight(commentId);
  }

  /** Undefined until the post has loaded. */
  get postAuthorId(): number | undefined {
    return this.posts.post(this.postId)?.authorId;
  }

  /** Whether the signed-in user is the author of the post. */
  get isOnOwnPost(): boolean {
    return this.posts.people.get(this.postAuthorId ?? 0).isSelf;
  }

  /** Whether the post and its comments are loaded, and no request is running or has failed. */
  get isIdle(): boolean {
    const { list, posts, postId } = this;
    return posts.post(postId) !== undefined && !list.failed && list.more !== 'loading';
  }

  /** Finds the loaded thread that contains a comment or reply. */
  findThread(commentId: number): CommentThread | undefined {
    return this.list.items.find((thread) => thread.includes(commentId));
  }

  like({ id, like }: Comment): void {
    void this.mutationQueue.mutate('commentLike', id, {
      from: like,
      to: !like,
      debounceMs: MUTATION_DEBOUNCE_MS,
    });
  }

  /**
   * Adds the user's new comment. If the user sends the same text twice in a row, the server returns the first
   * comment again, which is already listed.
   */
  add(info: CommentInfo): void {
    if (this.list.items.some(({ id }) => id === info.commentId)) return;
    this.scrollTargetId = info.commentId;
    this.topThreads.add(this.createThread(info));
    this.posts.adjustCount(this.postId, 'commentCount', 1);
  }

  /**
   * Adds the user's new reply to a comment or to another reply. As in `add`, the reply may already be listed.
   */
  addReply(replyTo: Pick<Comment, 'id'>, info: CommentSubInfo): void {
    const reply = createReply(info);
    const thread = this.findThread(replyTo.id);
    if (thread?.includes(reply.id)) return;
    this.comments.merge(reply.id, reply);
    if (thread) {
      this.ownReplies.add(reply.id, thread.id);
      this.scrollTargetId = reply.id;
    }
    this.posts.adjustCount(this.postId, 'commentCount', 1);
  }

  /** Deletes a comment with its replies, or a single reply. Resolves to false if the server refuses. */
  async remove({ id }: Comment): Promise<boolean> {
    const thread = this.findThread(id);
    const count = thread?.id === id ? 1 + thread.replyCount : 1;
    if (!(await this.mutationQueue.mutate('commentDeletion', id, { from: false, to: true }))) return false;
    this.posts.adjustCount(this.postId, 'commentCount', -count);
    return true;
  }

  close(): void {
    this.search.abort();
    clearTimeout(this.highlightTimer);
    this.stopLikeListener();
  }

  private createList(): PagedList<CommentThread> {
    const options = pagedListOptions(
      (cursor = 0) => FeedComment.getCommentList(this.postId, cursor),
      (reply, cursor, requestedAt) => this.readPage(reply, cursor === undefined, requestedAt),
    );
    return new PagedList({
      ...options,
      load: async (cursor) => {
        const page = await options.load(cursor);
        if (page) await Promise.all(page.items.map(this.restoreReplies));
        return page;
      },
      key: ({ id }) => id,
      select: (threads) => this.topThreads.moveToTopOf(threads).filter(({ isVisible }) => isVisible),
    });
  }

  private readPage(
    { list, last }: GetCommentListReply,
    isFirst: boolean,
    requestedAt: number,
  ): Page<CommentThread, number> {
    const minLength = isFirst ? MIN_FULL_PAGE : 1;
    const hasNext = last !== 0 && list.length >= minLength;
    const items = list.map((info) => this.createThread(info, requestedAt));
    const page = { items, nextCursor: hasNext ? last : undefined };
    if (isFirst) this.topThreads.removeDeleted(page, requestedAt);
    return page;
  }

  /** After a refresh, a thread shows as many replies as before, and current times on the user's own ones. */
  private async restoreReplies(thread: CommentThread): Promise<void> {
    const earlier = this.findThread(thread.id);
    if (!earlier) return;
    this.ownReplies.updateTimes(thread.id);
    await thread.loadAsManyAs(earlier);
  }

  private createThread(info: CommentInfo, requestedAt = nextTimestamp()): CommentThread {
    const { postId, comments, ownReplies, posts } = this;
    return new CommentThread({ postId, comments, ownReplies, people: posts.people }, info, requestedAt);
  }

  /** Moves a loaded comment with its thread to the top, and highlights it for a moment. */
  private highlight(commentId: number): void {
    const thread = this.findThread(commentId);
    if (!thread) return;
    this.topThreads.add(thread);
    this.highlightedId = commentId;
    this.scrollTargetId = commentId;
    clearTimeout(this.highlightTimer);
    this.highlightTimer = setTimeout(() => {
      runInAction(() => {
        this.highlightedId = undefined;
      });
    }, HIGHLIGHT_MS);
  }

  /** Reloads the post and its comments, because a refused like can mean that one of them was deleted. */
  private async reloadAfterRefusedLike(commentId: number): Promise<void> {
    const thread = this.findThread(commentId);
    if (!thread) return;
    void this.posts.loadDetail(this.postId, { silent: true });
    // If the thread still exists, the refetched list contains it, so it needn't stay at the top.
    if (await this.list.refetchLoaded()) this.topThreads.remove(thread);
  }
}
