import { makeAutoObservable, observable } from 'mobx';
import { FeedPost } from '@/api/client/feed';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import type { PagedList } from '@/ui_kit/lists/PagedList';
import { makePostList } from '../store/makePostList';
import type { PostStore } from '../store/PostStore';
import { postStoreOf } from '../store/postStoreOf';
import { HotFeed } from './HotFeed';

export const HOT = 0;
export const FOLLOW = 1;

/** The Posts tab: everybody's posts, and those of the people whom the user follows. */
export class CommunityController implements PageController {
  currentTab = HOT;
  /** Everybody's posts as a list in place of the waterfall. */
  listStyle: boolean;
  readonly hot: HotFeed;
  readonly follow: PagedList<number>;
  /** The user was away for hours, or has begun or ceased to follow somebody, since the server was asked for `follow`. */
  private isFollowOld = false;
  /** Whom he has ceased to follow in this run of the app. */
  private readonly left = new Set<number>();
  private readonly posts: PostStore;
  private readonly started = new Set<number>();

  constructor(private readonly services: Services) {
    const { cache, store } = services;
    const posts = postStoreOf(services);
    this.posts = posts;
    this.listStyle = store.getBool('community_list_style');
    this.hot = new HotFeed(posts, cache);
    this.follow = makePostList(posts, {
      load: FeedPost.getListByFollow,
      keeps: (postId) => this.isFollowed(postId),
      takes: ({ clubId }) => clubId === 0,
    });
    makeAutoObservable<this, 'left'>(this, { left: observable }, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    const { root, store, device } = this.services;
    if (!store.getBool('is_show_guid_feed')) root?.showGuide('feed');
    this.start(HOT);
    return [
      device.lifecycle.afterLongAway(this.lookAgain),
      // Whoever was blocked isn't followed any more, also once he can be seen again.
      ...(['follow', 'block'] as const).map((name) =>
        mutationQueueOf(this.services).subscribe(name, (userId, { isFollowing }) => {
          this.isFollowOld = true;
          if (!isFollowing) this.left.add(userId);
        }),
      ),
      // Whoever goes to see his first one there may be faster than the call that follows him.
      mutationQueueOf(this.services).onSettled('follow', () => this.follow.empty && this.updateFollow()),
    ];
  }

  onVisible(): undefined {
    void this.updateFollow();
  }

  selectTab(tab: number): void {
    this.currentTab = tab;
    if (tab === FOLLOW) void this.updateFollow();
    this.start(tab);
  }

  toggleListStyle(): void {
    this.listStyle = !this.listStyle;
    this.services.store.setBool('community_list_style', this.listStyle);
  }

  /** What is new comes above what is there: whoever has read on stays where he was. */
  private lookAgain(): void {
    void this.hot.prependNew();
    this.isFollowOld = true;
    void this.updateFollow();
  }

  /** Nothing moves for whoever reads there and follows somebody: his posts come with the next visit. */
  private async updateFollow(): Promise<void> {
    const { currentTab, follow } = this;
    if (currentTab !== FOLLOW || !follow.loaded || !(this.isFollowOld || follow.empty)) return;
    // The server must have heard of it.
    await mutationQueueOf(this.services).flush('follow', 'block');
    this.isFollowOld = false;
    if (!(await follow.prependNew())) this.isFollowOld = true;
  }

  /** Whom the user has left goes with what he has forwarded, and is back in his place when that was a mistake. */
  private isFollowed(postId: number): boolean {
    const { forward, post } = this.posts.entry(postId) ?? {};
    const userId = forward?.forwarderId ?? post?.authorId ?? 0;
    return !this.left.has(userId) || this.posts.people.get(userId).isFollowing;
  }

  /** Each tab loads when it is first shown. */
  private start(tab: number): void {
    if (this.started.has(tab)) return;
    this.started.add(tab);
    void (tab === HOT ? this.hot : this.follow).start();
  }
}
