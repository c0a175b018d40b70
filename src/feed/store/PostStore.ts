import { observable, runInAction } from 'mobx';
import { FeedPost } from '@/api/client/feed';
import { type GetDetailReply, type PostPublicInfo, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { parseTimeLabel } from '@/app/serverTimeLabels';
import { EntityStore } from '@/app/sync/EntityStore';
import { FROM_CACHE, nextTimestamp } from '@/app/sync/logicalClock';
import { MUTATION_DEBOUNCE_MS, MutationQueue } from '@/app/sync/MutationQueue';
import type { Value } from '@/app/sync/mutations';
import type { People } from '@/people/People';
import { type Forward, type Post, postFromDetail, postFromListed, shownPostId } from './Post';
import { checkPostVisibility, isDeletedStatus, type Visibility } from './permissions';
import { changesLayout, optimisticPostUpdates, type PostSetting } from './postUpdates';
import { WithheldPosts } from './WithheldPosts';

/** A post in a list. If the post was forwarded, `forward` says who forwarded it and when. */
export interface PostEntry {
  post: Post;
  forward?: Forward;
}

/** A post that the user has published or forwarded. */
export interface Published {
  postId: number;
  /** The id of the place where the post was published, or 0 if there is none. */
  placeId: number;
  isForward?: boolean;
}

/**
 * Stores a single copy of every loaded post, by id. Lists hold only ids, so a card re-renders only when its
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
    this.posts = new EntityStore(mutationQueue, optimisticPostUpdates, (_postId, post, before) => {
      if (before && changesLayout(before, post)) this.layoutChanges.set(this.layoutChanges.get() + 1);
    });
    this.forwards = new EntityStore(mutationQueue);
    mutationQueue.subscribe('postDeletion', (postId, isDeleted) => this.setDeleted(postId, isDeleted));
    // Reloads the post if the server refuses a like, because the post may have been deleted.
    mutationQueue.onRefused('like', (postId) => this.loadDetail(postId, { silent: true }));
  }

  /** Returns an original post by its id. To find a forwarded post by its own id, use `entry`. */
  post(postId: number): Post | undefined {
    return this.posts.get(postId);
  }

  /** Returns a post as it appears in lists. Also accepts the id of a forwarded post. */
  entry(postId: number): PostEntry | undefined {
    const forward = this.forwards.get(postId);
    const post = this.posts.get(this.sourceIdOf(postId));
    return post && { post, forward };
  }

  /** Increases when the height of a post in a list may have changed, so that cached heights are discarded. */
  get layoutVersion(): number {
    return this.layoutChanges.get() + this.people.followChanges.get() + this.withheld.version.get();
  }

  /**
   * Whether lists leave out a post. They leave out posts that the user has deleted, and posts that were
   * written or forwarded by hidden people, such as blocked users.
   */
  isRemovedFromLists(postId: number): boolean {
    const { deleted, people } = this;
    // Usually nothing is hidden. Return early, so that lists don't have to observe each of their posts.
    if (deleted.size + people.hidden.size === 0) return false;
    const sourceId = this.sourceIdOf(postId);
    if (deleted.has(postId) || deleted.has(sourceId)) return true;
    const authorId = this.post(sourceId)?.authorId ?? 0;
    const forwarderId = this.forwards.get(postId)?.forwarderId ?? 0;
    return people.isHidden(authorId, forwarderId);
  }

  /**
   * Whether a post still exists and the user may see it. Check this before you show a copy of a post, for
   * example in a chat.
   */
  isAvailable(postId: number): boolean {
    return this.visibility(postId) === 'ok' && !this.isRemovedFromLists(postId);
  }

  /**
   * Whether the user may see a post. This depends on the server's last answer and on what the user has done
   * since then, such as blocking the author.
   */
  visibility(postId: number): Visibility {
    const sourceId = this.sourceIdOf(postId);
    return (
      this.withheld.reason(postId) ?? this.withheld.reason(sourceId) ?? this.expectedVisibility(sourceId)
    );
  }

  /**
   * Whether the user should be able to see a post, according to the post's settings and the relation to its
   * author. Unlike `visibility`, the result changes as soon as the user follows the author, before the server
   * has confirmed the follow.
   */
  expectedVisibility(postId: number): Visibility {
    const post = this.post(postId);
    if (!post) return 'ok';
    if (this.people.isHidden(post.authorId)) return 'postGone';
    return checkPostVisibility(post, this.people.get(post.authorId));
  }

  /**
   * Waits for a request and merges the posts of its response, for example in
   * `posts.load(FeedPost.getListByUser(userId, last))`.
   */
  async load<Page extends { list: PostPublicInfo[] }>(
    request: Promise<Page | undefined>,
  ): Promise<Page | undefined> {
    const requestedAt = nextTimestamp();
    const page = await request;
    if (page) this.mergeList(page.list, requestedAt);
    return page;
  }

  /**
   * Loads the details of a post. Resolves to false if the server can't be reached. With `silent`, the user
   * sees no error message.
   */
  async loadDetail(postId: number, { silent = false } = {}): Promise<boolean> {
    const requestedAt = nextTimestamp();
    let isMissing = false;
    const onMissing = () => {
      isMissing = true;
    };
    const detail = await FeedPost.getDetail(postId, { onMissing, silent });
    if (detail) this.mergeDetail(detail, requestedAt);
    // Right after the user has published a post, the server may not find the post yet, so don't hide the
    // user's own posts.
    const isOwn = this.people.get(this.post(postId)?.authorId ?? 0).isSelf;
    if (isMissing && !isOwn) this.withheld.merge(postId, 'postGone', requestedAt);
    return detail !== undefined || isMissing;
  }

  /** Merges a cached list, without overwriting newer data. Returns the posts that the user may see. */
  mergeCachedList(list: readonly PostPublicInfo[]): PostPublicInfo[] {
    const cacheable = list.filter(({ visible, author }) => this.isCacheable(visible, author?.userId));
    this.mergeList(cacheable, FROM_CACHE);
    return list.filter(({ postId }) => this.entry(postId) && this.isAvailable(postId));
  }

  /** Merges the cached details of a post, without overwriting newer data. */
  mergeCachedDetail(detail: GetDetailReply): void {
    if (this.isCacheable(detail.visible, detail.author?.userId)) this.mergeDetail(detail, FROM_CACHE);
  }

  /**
   * Whether a post can be shown from the cache. Only the server knows whether the user may still see a
   * restricted post of another user.
   */
  isCacheable(visible: PostVisible, authorId = 0): boolean {
    return visible === PostVisible.PUBLIC || this.people.get(authorId).isSelf;
  }

  patch(postId: number, changes: Partial<Post>): void {
    if (this.post(postId)) this.posts.patch(postId, changes);
  }

  /** `difference` is negative if comments or forwarded copies of the post were deleted. */
  adjustCount(postId: number, name: 'commentCount' | 'forwardCount', difference: number): void {
    const count = this.post(postId)?.[name] ?? 0;
    this.patch(postId, { [name]: Math.max(count + difference, 0) });
  }

  /** Shows the like immediately. The request is debounced, because users may tap several times. */
  like(postId: number, like: boolean): void {
    void this.mutationQueue.mutate('like', postId, {
      from: !like,
      to: like,
      debounceMs: MUTATION_DEBOUNCE_MS,
    });
  }

  changeSetting<Name extends PostSetting>(postId: number, name: Name, value: Value<Name>): void {
    const previousValue = this.post(postId)?.[name] as Value<Name> | undefined;
    void this.mutationQueue.mutate(name, postId, { from: previousValue, to: value });
  }

  /** Adds a post that the user has just published to the top of the lists that it belongs to. */
  addPublished(info: PostPublicInfo, placeId = 0): void {
    runInAction(() => {
      this.mergeListed(info, nextTimestamp());
      this.published.push({ postId: info.postId, placeId });
    });
    // Loads the details without error messages. After the success message, an error would look as if
    // publishing had failed.
    void this.loadDetail(info.postId, { silent: true });
  }

  /** Adds a post that the user has just forwarded to the top of the lists that it belongs to. */
  addForward(forward: Forward): void {
    const { postId, sourceId } = forward;
    // The forwarded post can't be shown without the original post. Both will appear when a list loads them.
    if (!this.post(sourceId)) return;
    // If the user forwards a post twice in a row, the server returns the first forward again.
    if (this.forwards.get(postId)) return;
    runInAction(() => {
      this.adjustCount(sourceId, 'forwardCount', 1);
      this.forwards.merge(postId, forward);
      this.published.push({ postId, placeId: 0, isForward: true });
    });
  }

  /**
   * Removes a post from all lists immediately. If the server refuses, the post reappears and the result is
   * false.
   */
  delete(postId: number): Promise<boolean> {
    return this.mutationQueue.mutate('postDeletion', postId, { from: false, to: true });
  }

  /** Called when the user deletes a post, and again when the server has confirmed or refused the deletion. */
  private setDeleted(postId: number, isDeleted: boolean): void {
    const forward = this.forwards.get(postId);
    const isConfirmation = isDeleted === this.deleted.has(postId);
    runInAction(() => {
      if (isDeleted) this.deleted.add(postId);
      else this.deleted.delete(postId);
      if (forward && !isConfirmation) this.adjustCount(forward.sourceId, 'forwardCount', isDeleted ? -1 : 1);
    });
    this.withheld.merge(postId, isDeleted ? 'postGone' : 'ok', nextTimestamp());
    if (!isDeleted) void this.loadDetail(postId);
  }

  /**
   * For a forwarded post, returns the id of the original post. For any other post, returns `postId` itself.
   */
  private sourceIdOf(postId: number): number {
    return this.forwards.get(postId)?.sourceId ?? postId;
  }

  private mergeList(list: readonly PostPublicInfo[], requestedAt: number): void {
    runInAction(() => {
      for (const info of list) this.mergeListed(info, requestedAt);
    });
  }

  private mergeListed(info: PostPublicInfo, requestedAt: number): void {
    const sourceId = shownPostId(info);
    this.mergePost(postFromListed(info, this.post(sourceId)), info, requestedAt);
    if (sourceId !== info.postId) this.mergeForward(info, requestedAt);
  }

  private mergeForward({ postId, sourceId, forwardUser, releaseTime }: PostPublicInfo, requestedAt: number) {
    if (forwardUser) this.people.mergeListed(forwardUser, requestedAt);
    const forwarderId = forwardUser?.userId ?? 0;
    const releasedAt = parseTimeLabel(releaseTime, this.forwards.get(postId)?.releasedAt);
    this.forwards.merge(postId, { postId, sourceId, forwarderId, releasedAt }, requestedAt);
  }

  private mergeDetail(detail: GetDetailReply, requestedAt: number): void {
    const post = postFromDetail(detail, this.post(detail.sourceId));
    runInAction(() => this.mergePost(post, detail, requestedAt));
  }

  /** Merges the three parts of a response: the post, its author, and whether the user may see the post. */
  private mergePost(
    received: Post,
    { author, isFollowing, isFollower }: PostPublicInfo | GetDetailReply,
    requestedAt: number,
  ): void {
    const { postId, status, authorId } = received;
    // The server may send only the status of a deleted post. Keep the other fields, because lists still show
    // the author if somebody has forwarded the post.
    const isDeleted = this.post(postId) && isDeletedStatus(status);
    this.posts.merge(postId, isDeleted ? { status } : received, requestedAt);
    if (author) this.people.mergeListed({ ...author, isFollowing, isFollower }, requestedAt);
    const relation = { isSelf: this.people.get(authorId).isSelf, isFollowing, isFollower };
    // Check the stored post instead of the received one, because only the stored post includes the user's
    // pending changes.
    const visibility = checkPostVisibility(this.post(postId)!, relation);
    this.withheld.merge(postId, visibility, requestedAt);
  }
}
