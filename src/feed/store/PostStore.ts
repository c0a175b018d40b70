import { observable, runInAction } from 'mobx';
import { FeedPost } from '@/api/client/feed';
import {
  type GetDetailReply,
  type PostPublicInfo,
  PostStatus,
  PostVisible,
} from '@/api/schema/gen/feed/v1/feed_pb';
import { EntityStore } from '@/app/sync/EntityStore';
import { FROM_CACHE, nextTimestamp } from '@/app/sync/logicalClock';
import { MUTATION_DEBOUNCE_MS, MutationQueue } from '@/app/sync/MutationQueue';
import type { Value } from '@/app/sync/mutations';
import { parseTimeLabel } from '@/app/timeLabels';
import type { People } from '@/people/People';
import { type Forward, type Post, postFromDetail, postFromListed } from './Post';
import { checkPostVisibility, type Visibility } from './permissions';
import { changesLayout, optimisticPostUpdates, type PostSetting } from './postUpdates';
import { WithheldPosts } from './WithheldPosts';

/** An item of a list: a post or a forward. */
export interface PostEntry {
  /** The forward's own id if the entry is a forward. */
  postId: number;
  /** The forwarded post if the entry is a forward. */
  post: Post;
  forward?: Forward;
}

/** A post or forward that the user has published. */
export interface Published {
  postId: number;
  /** The place where the post was published, or 0. */
  placeId: number;
  isForward?: boolean;
}

/**
 * Stores each post that the app has loaded once, by id. Lists hold only ids. A card re-renders only when its
 * own post changes. The authors are stored in `people`.
 */
export class PostStore {
  private readonly layoutChanges = observable.box(0);
  private readonly posts: EntityStore<number, Post>;
  private readonly forwards: EntityStore<number, Forward>;
  private readonly deleted = observable.set<number>();

  /** What the user has published in this session, oldest first. Lists may not contain these posts yet. */
  readonly published = observable.array<Published>([], { deep: false });

  constructor(
    readonly people: People,
    private readonly mutationQueue = new MutationQueue(),
    private readonly withheld = new WithheldPosts(),
  ) {
    this.posts = new EntityStore(mutationQueue, optimisticPostUpdates, (_, now, before) => {
      if (before && changesLayout(before, now)) this.layoutChanges.set(this.layoutChanges.get() + 1);
    });
    this.forwards = new EntityStore(mutationQueue);
    mutationQueue.subscribe('postDeletion', (postId, isDeleted) =>
      isDeleted ? this.remove(postId) : this.restore(postId),
    );
    // If the server refuses a like, the post may have been deleted.
    mutationQueue.subscribe('like', (postId, _, isRolledBack) => {
      if (isRolledBack) void this.loadDetail(postId, true);
    });
  }

  /** Returns a post by its own id. Ids of forwards work only with `entry`. */
  post(postId: number): Post | undefined {
    return this.posts.get(postId);
  }

  entry(postId: number): PostEntry | undefined {
    const forward = this.forwards.get(postId);
    const post = this.posts.get(forward?.sourceId ?? postId);
    return post && { postId, post, forward };
  }

  /**
   * Increases when a post may have changed its height in a list, so that cached heights must be discarded.
   */
  get layoutVersion(): number {
    return this.layoutChanges.get() + this.people.followChanges.get() + this.withheld.version.get();
  }

  /**
   * Whether lists leave out a post, because the user has deleted it, or because its author or forwarder is
   * hidden.
   */
  isHidden(postId: number): boolean {
    const { deleted, people } = this;
    if (deleted.size + people.hidden.size === 0) return false;
    const { sourceId = postId, forwarderId = 0 } = this.forwards.get(postId) ?? {};
    const authorId = this.posts.get(sourceId)?.authorId ?? 0;
    return [postId, sourceId].some((id) => deleted.has(id)) || people.isHidden(authorId, forwarderId);
  }

  /**
   * Whether the user may still see a post. For copies of posts, for example in chats, which outlive the post
   * itself.
   */
  isShown(postId: number): boolean {
    return this.visibility(postId) === 'ok' && !this.isHidden(postId);
  }

  /**
   * Whether the user may see a post or forward, according to the server's last response, including those
   * before a restart, and to changes since then.
   */
  visibility(postId: number): Visibility {
    const { sourceId = postId } = this.forwards.get(postId) ?? {};
    return this.withheld.reason(postId) ?? this.withheld.reason(sourceId) ?? this.localVisibility(sourceId);
  }

  /**
   * Like `visibility`, but ignores posts that the server has withheld. It changes as soon as the user follows
   * the author.
   */
  localVisibility(postId: number): Visibility {
    const post = this.post(postId);
    if (!post) return 'ok';
    if (this.people.isHidden(post.authorId)) return 'postGone';
    return checkPostVisibility(post, this.people.get(post.authorId));
  }

  /** Merges a page of posts: `posts.load(FeedPost.getListByUser(userId, last))`. */
  async load<Page extends { list: PostPublicInfo[] }>(
    request: Promise<Page | undefined>,
  ): Promise<Page | undefined> {
    const requestedAt = nextTimestamp();
    const page = await request;
    if (page) this.addList(page.list, requestedAt);
    return page;
  }

  /**
   * Loads all data of a post. Resolves to false if the server doesn't answer. Then the user sees an error,
   * unless silent.
   */
  async loadDetail(postId: number, isSilent = false): Promise<boolean> {
    const requestedAt = nextTimestamp();
    let isMissing = false;
    const onMissing = () => {
      isMissing = true;
    };
    const detail = await FeedPost.getDetail(postId, { onMissing, silent: isSilent });
    if (detail) this.addDetail(detail, requestedAt);
    // The server may not find the user's own post right after it was published. Don't hide it then.
    const isOwn = this.people.get(this.post(postId)?.authorId ?? 0).isSelf;
    if (isMissing && !isOwn) this.withheld.merge(postId, 'postGone', requestedAt);
    return detail !== undefined || isMissing;
  }

  /** Merges a cached list, without overwriting newer data. Returns the posts that the user may see. */
  addCached(list: readonly PostPublicInfo[]): PostPublicInfo[] {
    this.addList(
      list.filter(({ visible, author }) => this.isCacheable(visible, author?.userId)),
      FROM_CACHE,
    );
    return list.filter(({ postId }) => this.entry(postId) && this.isShown(postId));
  }

  /** Merges the cached details of a post, without overwriting newer data. */
  addCachedDetail(detail: GetDetailReply): void {
    if (this.isCacheable(detail.visible, detail.author?.userId)) this.addDetail(detail, FROM_CACHE);
  }

  /**
   * Only the server knows whether the user may still see somebody's restricted post, so it can't be shown
   * from the cache.
   */
  isCacheable(visible: PostVisible, authorId = 0): boolean {
    return visible === PostVisible.PUBLIC || this.people.get(authorId).isSelf;
  }

  patch(postId: number, changes: Partial<Post>): void {
    if (this.post(postId)) this.posts.patch(postId, changes);
  }

  /** Call this when the user writes or deletes comments. */
  adjustCommentCount(postId: number, step: number): void {
    const { commentCount = 0 } = this.post(postId) ?? {};
    this.patch(postId, { commentCount: Math.max(commentCount + step, 0) });
  }

  /** Shows the like immediately. The request is debounced, because users may tap several times. */
  like(postId: number, like: boolean, delay = MUTATION_DEBOUNCE_MS): void {
    void this.mutationQueue.mutate('like', postId, like, !like, delay);
  }

  changeSetting<Name extends PostSetting>(postId: number, name: Name, value: Post[Name]): void {
    void this.mutationQueue.mutate(
      name,
      postId,
      value as Value<Name>,
      this.post(postId)?.[name] as Value<Name>,
    );
  }

  /**
   * Adds a post that the user has just published. It appears at once at the top of the lists that it belongs
   * to.
   */
  addPublished(info: PostPublicInfo, placeId = 0): void {
    runInAction(() => {
      this.add(info, nextTimestamp());
      this.published.push({ postId: info.postId, placeId });
    });
    // Silent: an error right after the success message would look as if publishing had failed.
    void this.loadDetail(info.postId, true);
  }

  /** Adds a forward that the user has just published. */
  addForward(forward: Forward): void {
    const { postId, sourceId } = forward;
    const source = this.post(sourceId);
    // Without the forwarded post there is nothing to show yet. Lists will load both later.
    if (!source) return;
    runInAction(() => {
      this.patch(sourceId, { forwardCount: source.forwardCount + 1 });
      this.forwards.merge(postId, forward);
      this.published.push({ postId, placeId: 0, isForward: true });
    });
  }

  /**
   * Removes a post from all lists at once. If the server refuses, the post reappears and the result is false.
   */
  delete(postId: number): Promise<boolean> {
    return this.mutationQueue.mutate('postDeletion', postId, true, false);
  }

  private remove(postId: number): void {
    const { sourceId = 0 } = this.forwards.get(postId) ?? {};
    const source = this.post(sourceId);
    if (source && !this.deleted.has(postId)) {
      this.patch(sourceId, { forwardCount: Math.max(source.forwardCount - 1, 0) });
    }
    runInAction(() => this.deleted.add(postId));
    this.withheld.merge(postId, 'postGone', nextTimestamp());
  }

  private restore(postId: number): void {
    runInAction(() => this.deleted.delete(postId));
    this.withheld.merge(postId, 'ok', nextTimestamp());
    void this.loadDetail(postId);
  }

  private addList(list: readonly PostPublicInfo[], requestedAt: number): void {
    runInAction(() => {
      for (const info of list) this.add(info, requestedAt);
    });
  }

  private addDetail(detail: GetDetailReply, requestedAt: number): void {
    runInAction(() =>
      this.mergePost(postFromDetail(detail, this.post(detail.sourceId)), detail, requestedAt),
    );
  }

  private add(info: PostPublicInfo, requestedAt: number): void {
    const { postId, releaseTime, forwardUser } = info;
    const post = postFromListed(info, this.post(postId));
    this.mergePost(post, info, requestedAt);
    if (post.postId === postId) return;
    if (forwardUser) this.people.mergeListed(forwardUser, requestedAt);
    const releasedAt = parseTimeLabel(releaseTime, this.forwards.get(postId)?.releasedAt);
    const forwarderId = forwardUser?.userId ?? 0;
    this.forwards.merge(postId, { postId, sourceId: post.postId, forwarderId, releasedAt }, requestedAt);
  }

  /** Merges the three parts of a response: the post, its author, and whether the user may see the post. */
  private mergePost(
    fresh: ReturnType<typeof postFromListed>,
    { author, isFollowing, isFollower }: PostPublicInfo | GetDetailReply,
    requestedAt: number,
  ): void {
    const { postId, visible, authorId } = fresh;
    const { releasedAt = '' } = this.post(postId) ?? {};
    // For a deleted post the server may send only the status. Keep the rest: forwards still show the author.
    const isDeleted = this.post(postId) && fresh.status >= PostStatus.RECYCLED_BY_AUTHOR;
    this.posts.merge(postId, isDeleted ? { status: fresh.status } : { releasedAt, ...fresh }, requestedAt);
    const { status } = this.post(postId)!;
    if (author) this.people.mergeListed({ ...author, isFollowing, isFollower }, requestedAt);
    const { isSelf } = this.people.get(authorId);
    const visibility = checkPostVisibility({ status, visible }, { isSelf, isFollowing, isFollower });
    this.withheld.merge(postId, visibility, requestedAt);
  }
}
