import { makeAutoObservable, reaction, runInAction, when } from 'mobx';
import type { Disposer } from '@/app/navigation/Layer';
import type { MoreState } from '@/ui_kit/lists/PagedList';
import type { RefreshableList } from '@/ui_kit/lists/RefreshListView';
import type { PostStore } from '../store/PostStore';
import { type PostIds, PublicPostPages, type PublicPostSource } from './PublicPostPages';

/** Slightly longer than the animation of new posts. */
const NEW_POSTS_ANIMATION_MS = 400;
/** A user who sees the cached posts for this long has probably started reading them. */
const READING_STARTS_MS = 1000;

/**
 * A feed of public posts, either all of them or those of a region.
 *
 * `refresh` and `loadMore` both load the next pages of `PublicPostPages`: a refresh adds them at the top, and
 * loading more adds them at the end.
 */
export class PublicFeed implements RefreshableList {
  loaded = false;
  failed = false;
  /** Posts that were just added at the top and appear with an animation. */
  newIds: ReadonlySet<number> = new Set();
  /** The ids of all loaded posts, including hidden ones. */
  private loadedIds: readonly number[] = [];
  /** The result of the last attempt to load a page at the end of the list. */
  private endState: Exclude<MoreState, 'loading'> = 'idle';
  private isLoading = false;
  private isReadingCachedPosts = false;
  private animationTimer?: ReturnType<typeof setTimeout>;
  private readonly pages: PublicPostPages;

  constructor(
    private readonly posts: PostStore,
    source: PublicPostSource,
  ) {
    this.pages = new PublicPostPages(posts, source);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get items(): number[] {
    return this.loadedIds.filter((postId) => !this.posts.isRemovedFromLists(postId));
  }

  get more(): MoreState {
    // An ended list stays "ended" during a refresh, because otherwise the footer would flicker.
    return this.isLoading && this.endState !== 'ended' ? 'loading' : this.endState;
  }

  /**
   * Whether the visible posts stay in place when new posts are added above them. This is the case if the user
   * has already started to read the cached posts, unless the new posts appear with an animation.
   */
  get holdsAtTop(): boolean {
    return this.isReadingCachedPosts && this.newIds.size === 0;
  }

  get empty(): boolean {
    return this.loaded && this.items.length === 0;
  }

  /** Shows the cached posts first, and then adds more posts above them. */
  async start(): Promise<void> {
    await this.loadExclusively(async () => {
      await this.restoreLastVisit();
      // Animates the new posts only if there are no cached ones. Animated posts are transparent at first: if
      // they pushed the cached posts away, the screen would be empty for a moment.
      await this.addNextOnTop({ isAnimated: this.loadedIds.length === 0 });
    });
  }

  /** Loads more posts and adds them at the top. */
  refresh(): Promise<void> {
    return this.loadExclusively(() => this.addNextOnTop({ isAnimated: true }));
  }

  /** Replaces the whole list with the newest page. */
  reload(): Promise<void> {
    return this.loadExclusively(() => this.receive(this.pages.startOver(), this.show));
  }

  /** Adds the newest posts on top, without changing where `refresh` and `loadMore` continue. */
  async prependNew(): Promise<void> {
    if (!this.loaded) return this.refresh();
    await this.loadExclusively(() =>
      this.receive(this.pages.peekNewest(), (postIds) => this.prepend(postIds, { isAnimated: true })),
    );
  }

  /**
   * Loads the newest posts whenever the user has published a post, because only the server knows whether the
   * post belongs to this feed. Ignores forwards, which never appear in public feeds.
   */
  watchPublished(): Disposer {
    return reaction(() => this.posts.published.findLast(({ isForward }) => !isForward), this.prependNew);
  }

  /** Adds the next page at the end. */
  async loadMore(): Promise<void> {
    if (this.isLoading) return;
    if (this.pages.isAtEnd) this.endState = 'ended';
    else await this.loadExclusively(this.appendNextPage);
  }

  /**
   * Runs only one load at a time. Otherwise, two loads would continue from the same page, or leave a gap in
   * the list.
   */
  private async loadExclusively(load: () => Promise<void>): Promise<void> {
    // Check again after each wait, because another waiting call may have continued first.
    while (this.isLoading) await when(() => !this.isLoading);
    this.setLoading(true);
    await load().finally(() => this.setLoading(false));
  }

  private setLoading(isLoading: boolean): void {
    this.isLoading = isLoading;
  }

  private async restoreLastVisit(): Promise<void> {
    const cachedIds = await this.pages.restore();
    if (!cachedIds) return;
    this.show(cachedIds);
    setTimeout(this.startReading, READING_STARTS_MS);
    const currentIds = await this.pages.refetchRestored();
    if (currentIds) this.show(currentIds);
  }

  private startReading(): void {
    this.isReadingCachedPosts = true;
  }

  private addNextOnTop(options: { isAnimated: boolean }): Promise<void> {
    return this.receive(this.pages.loadEnoughPosts(), (postIds) => {
      this.prepend(postIds, options);
      this.loaded = true;
      this.endState = 'idle';
    });
  }

  /** Applies the response to a request for the top of the list. `failed` tells whether it has failed. */
  private async receive(request: Promise<PostIds>, apply: (postIds: readonly number[]) => void) {
    this.failed = false;
    const postIds = await request;
    runInAction(() => {
      this.failed = !postIds;
      if (postIds) apply(postIds);
    });
  }

  private async appendNextPage(): Promise<void> {
    const postIds = await this.pages.loadNextPage();
    runInAction(() => {
      if (!postIds) {
        this.endState = 'failed';
        return;
      }
      this.loadedIds = [...this.loadedIds, ...this.withoutLoaded(postIds)];
      this.endState = postIds.length > 0 ? 'idle' : 'ended';
    });
  }

  private show(postIds: readonly number[]): void {
    this.loadedIds = postIds;
    this.endState = 'idle';
    this.loaded = true;
  }

  private prepend(postIds: readonly number[], { isAnimated }: { isAnimated: boolean }): void {
    const addedIds = this.withoutLoaded(postIds);
    this.loadedIds = [...addedIds, ...this.loadedIds];
    if (isAnimated) this.animate(addedIds);
  }

  /** Returns the posts that the feed doesn't contain yet. */
  private withoutLoaded(postIds: readonly number[]): number[] {
    const loadedIds = new Set(this.loadedIds);
    return [...new Set(postIds)].filter((postId) => !loadedIds.has(postId));
  }

  private animate(postIds: readonly number[]): void {
    clearTimeout(this.animationTimer);
    this.newIds = new Set(postIds);
    this.animationTimer = setTimeout(this.endAnimation, NEW_POSTS_ANIMATION_MS);
  }

  private endAnimation(): void {
    this.newIds = new Set();
  }
}
