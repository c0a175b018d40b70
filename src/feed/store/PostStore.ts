import { compareStructural, observable, runInAction } from 'mobx';
import { FeedPost } from '@/api/client/feed';
import {
  type GetDetailReply,
  type PostPublicInfo,
  PostStatus,
  PostVisible,
} from '@/api/schema/gen/feed/v1/feed_pb';
import { EntityStore, type OptimisticUpdates } from '@/app/sync/EntityStore';
import { FROM_CACHE, nextTimestamp } from '@/app/sync/logicalClock';
import { MUTATION_DEBOUNCE_MS, MutationQueue } from '@/app/sync/MutationQueue';
import type { Value } from '@/app/sync/mutations';
import { parseTimeLabel } from '@/app/timeLabels';
import type { People } from '@/people/People';
import { type Forward, type Post, postOfDetail, postOfInfo } from './Post';
import { checkPostVisibility, type HiddenReason } from './permissions';
import { WithheldPosts } from './WithheldPosts';

/** What an author can set about his post, also later. */
export type PostSetting = 'visible' | 'replyPerm' | 'freeDownload';

/** Of a post or a comment. */
export const liked = (like: boolean, before: Pick<Post, 'like' | 'likeCount'>) => ({
  like,
  likeCount: before.likeCount + Number(like) - Number(before.like),
});

const optimisticUpdates: OptimisticUpdates<Post> = {
  like: liked,
  visible: (visible) => ({ visible }),
  replyPerm: (replyPerm) => ({ replyPerm }),
  freeDownload: (freeDownload) => ({ freeDownload }),
  postDeletion: (isDeleted) => (isDeleted ? { status: PostStatus.RECYCLED_BY_AUTHOR } : {}),
};

/** What a list shows under one id. */
export interface PostEntry {
  postId: number;
  post: Post;
  /** Only for forwards. */
  forward?: Forward;
}

/** A post or forward of the user's own. */
export interface Published {
  postId: number;
  /** The place that it was published in: 0 for none. */
  clubId: number;
  isForward?: boolean;
}

/**
 * Every post that the app has heard of, each once; whoever wrote them lives in `people`. Lists hold ids; a card that
 * reads a post here is drawn anew when that post changes, and only then.
 */
export class PostStore {
  private readonly changedShapes = observable.box(0);
  private readonly posts: EntityStore<number, Post>;
  private readonly forwards: EntityStore<number, Forward>;
  private readonly deleted = observable.set<number>();

  /** What the user has published in this session, the latest last. Lists may not know it yet. */
  readonly published = observable.array<Published>([], { deep: false });

  constructor(
    readonly people: People,
    private readonly mutationQueue = new MutationQueue(),
    private readonly withheld = new WithheldPosts(),
  ) {
    this.posts = new EntityStore(mutationQueue, optimisticUpdates, (_, now, before) => {
      if (before && isReshaped(before, now)) this.changedShapes.set(this.changedShapes.get() + 1);
    });
    this.forwards = new EntityStore(mutationQueue);
    mutationQueue.subscribe('postDeletion', (postId, isDeleted) =>
      isDeleted ? this.remove(postId) : this.bringBack(postId),
    );
    // What can't be liked may be gone.
    mutationQueue.subscribe('like', (postId, _, isRolledBack) => {
      if (isRolledBack) void this.loadDetail(postId, true);
    });
  }

  /** The post itself: for a forward, ask with the id of what it forwards. */
  post(postId: number): Post | undefined {
    return this.posts.get(postId);
  }

  entry(postId: number): PostEntry | undefined {
    const forward = this.forwards.get(postId);
    const post = this.posts.get(forward?.sourceId ?? postId);
    return post && { postId, post, forward };
  }

  /** Grows when a card that was drawn may have got another height: for those who remember heights. */
  get reshaped(): number {
    return this.changedShapes.get() + this.people.followChanges.get() + this.withheld.changes.get();
  }

  /** Lists leave out what the user has deleted, and what comes from people who are out of his sight. */
  isHidden(postId: number): boolean {
    const { deleted, people } = this;
    if (deleted.size + people.hidden.size === 0) return false;
    const { sourceId = postId, forwarderId = 0 } = this.forwards.get(postId) ?? {};
    const authorId = this.posts.get(sourceId)?.authorId ?? 0;
    return [postId, sourceId].some((id) => deleted.has(id)) || people.isHidden(authorId, forwarderId);
  }

  /** Whether there is still something to see of a post: for all that may outlive it, as its copies do. */
  isShown(postId: number): boolean {
    return this.visibility(postId) === 'ok' && !this.isHidden(postId);
  }

  /** Whether a post is shown, or why not: by the server's last word, also to an earlier run, or by what has changed since. */
  visibility(postId: number): 'ok' | HiddenReason {
    const { sourceId = postId } = this.forwards.get(postId) ?? {};
    return this.withheld.reason(postId) ?? this.withheld.reason(sourceId) ?? this.permission(sourceId);
  }

  /** The same by what is known of the post and its author alone. */
  permission(postId: number): 'ok' | HiddenReason {
    const post = this.post(postId);
    if (!post) return 'ok';
    if (this.people.isHidden(post.authorId)) return 'postGone';
    return checkPostVisibility(post, this.people.get(post.authorId));
  }

  /** Takes in a list's page, as in `posts.load(FeedPost.getListByUser(userId, last))`. */
  async load<Page extends { list: PostPublicInfo[] }>(
    request: Promise<Page | undefined>,
  ): Promise<Page | undefined> {
    const requestedAt = nextTimestamp();
    const page = await request;
    if (page) this.addList(page.list, requestedAt);
    return page;
  }

  /** Asks for all there is of a post. False without an answer, of which the user hears unless it is silent. */
  async loadDetail(postId: number, isSilent = false): Promise<boolean> {
    const requestedAt = nextTimestamp();
    let isMissing = false;
    const onMissing = () => {
      isMissing = true;
    };
    const detail = await FeedPost.getDetail(postId, { onMissing, silent: isSilent });
    if (detail) this.addDetail(detail, requestedAt);
    // Of the user's own post, which he has just published, it may not have heard yet.
    else if (isMissing && !this.people.get(this.post(postId)?.authorId ?? 0).isSelf)
      this.withheld.merge(postId, 'postGone', requestedAt);
    return detail !== undefined || isMissing;
  }

  /** A list from the phone's cache fills gaps only. Gives what there is to see of it. */
  addCached(list: readonly PostPublicInfo[]): PostPublicInfo[] {
    this.addList(
      list.filter(({ visible, author }) => this.isCacheable(visible, author?.userId)),
      FROM_CACHE,
    );
    return list.filter(({ postId }) => this.entry(postId) && this.isShown(postId));
  }

  /** So does what a post's page was when it was last open. */
  addCachedDetail(detail: GetDetailReply): void {
    if (this.isCacheable(detail.visible, detail.author?.userId)) this.addDetail(detail, FROM_CACHE);
  }

  /** Whether somebody may still see a post that isn't for all, only the server can say. */
  isCacheable(visible: PostVisible, authorId = 0): boolean {
    return visible === PostVisible.PUBLIC || this.people.get(authorId).isSelf;
  }

  /** Changes what the user has changed: a setting of his post, or how many comments there are now. */
  change(postId: number, changes: Partial<Post>): void {
    if (this.post(postId)) this.posts.patch(postId, changes);
  }

  /** The user has written or deleted some. */
  adjustCommentCount(postId: number, step: number): void {
    const { commentCount = 0 } = this.post(postId) ?? {};
    this.change(postId, { commentCount: Math.max(commentCount + step, 0) });
  }

  /** A tap: the like shows everywhere at once, the server hears of it when the user has made up his mind. */
  like(postId: number, like: boolean, delay = MUTATION_DEBOUNCE_MS): void {
    void this.mutationQueue.mutate('like', postId, like, !like, delay);
  }

  /** The user has set up his own post. */
  set<Name extends PostSetting>(postId: number, name: Name, value: Post[Name]): void {
    void this.mutationQueue.mutate(
      name,
      postId,
      value as Value<Name>,
      this.post(postId)?.[name] as Value<Name>,
    );
  }

  /** The user's new post: it stands at the top of the lists that take it, before the server has told more of it. */
  addPublished(info: PostPublicInfo, clubId = 0): void {
    runInAction(() => {
      this.add(info, nextTimestamp());
      this.published.push({ postId: info.postId, clubId });
    });
    // Its author has just read that it is published: that nobody can say more would sound like the opposite.
    void this.loadDetail(info.postId, true);
  }

  /** The same for what he hands on from somebody else. */
  addForward(forward: Forward): void {
    const { postId, sourceId } = forward;
    const source = this.post(sourceId);
    // Where nothing is known of it, lists that are still to come tell of both.
    if (!source) return;
    runInAction(() => {
      this.change(sourceId, { forwardCount: source.forwardCount + 1 });
      this.forwards.merge(postId, forward);
      this.published.push({ postId, clubId: 0, isForward: true });
    });
  }

  /** Takes it out of all lists at once. False when the server refuses: then it is back. */
  delete(postId: number): Promise<boolean> {
    return this.mutationQueue.mutate('postDeletion', postId, true, false);
  }

  private remove(postId: number): void {
    const { sourceId = 0 } = this.forwards.get(postId) ?? {};
    const source = this.post(sourceId);
    if (source && !this.deleted.has(postId)) {
      this.change(sourceId, { forwardCount: Math.max(source.forwardCount - 1, 0) });
    }
    runInAction(() => this.deleted.add(postId));
    this.withheld.merge(postId, 'postGone', nextTimestamp());
  }

  private bringBack(postId: number): void {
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
    runInAction(() => this.mergePost(postOfDetail(detail, this.post(detail.sourceId)), detail, requestedAt));
  }

  private add(info: PostPublicInfo, requestedAt: number): void {
    const { postId, releaseTime, forwardUser } = info;
    const post = postOfInfo(info, this.post(postId));
    this.mergePost(post, info, requestedAt);
    if (post.postId === postId) return;
    if (forwardUser) this.people.mergeListed(forwardUser, requestedAt);
    const releasedAt = parseTimeLabel(releaseTime, this.forwards.get(postId)?.releasedAt);
    const forwarderId = forwardUser?.userId ?? 0;
    this.forwards.merge(postId, { postId, sourceId: post.postId, forwarderId, releasedAt }, requestedAt);
  }

  /** An answer tells of a post, of its author, and of whether the user may see it. */
  private mergePost(
    fresh: ReturnType<typeof postOfInfo>,
    { author, isFollowing, isFollower }: PostPublicInfo | GetDetailReply,
    requestedAt: number,
  ): void {
    const { postId, visible, authorId } = fresh;
    const { releasedAt = '' } = this.post(postId) ?? {};
    // Of a deleted post the server may say no more than that: lists still show whose it was.
    const isGone = this.post(postId) && fresh.status >= PostStatus.RECYCLED_BY_AUTHOR;
    this.posts.merge(postId, isGone ? { status: fresh.status } : { releasedAt, ...fresh }, requestedAt);
    const { status } = this.post(postId)!;
    if (author) this.people.mergeListed({ ...author, isFollowing, isFollower }, requestedAt);
    const { isSelf } = this.people.get(authorId);
    const verdict = checkPostVisibility({ status, visible }, { isSelf, isFollowing, isFollower });
    this.withheld.merge(postId, verdict, requestedAt);
  }
}

/** What decides how high a post's cards are, and whether they show at all. */
const SHAPING = ['content', 'images', 'video', 'status', 'visible'];

function isReshaped(before: object, after: object): boolean {
  const shapeOf = (record: object) => Object.entries(record).filter(([field]) => SHAPING.includes(field));
  return !compareStructural(shapeOf(before), shapeOf(after));
}
