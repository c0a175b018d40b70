import { makeAutoObservable, reaction, runInAction } from 'mobx';
import { cachedReply } from '@/api/client/cachedReply';
import { SnsRelation } from '@/api/client/sns';
import { User } from '@/api/client/user';
import { type GetHomepageReply, UserStatus } from '@/api/schema/gen/user/v1/user_pb';
import { CachedQuery } from '@/app/CachedQuery';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import { navigator } from '@/app/navigation/Navigator';
import type { PageProps } from '@/app/navigation/routeTable';
import { SingleFlight } from '@/app/SingleFlight';
import type { Services } from '@/app/services';
import { addFootprint, removeFootprint } from '@/app/stores/footprints';
import { EntityStore } from '@/app/sync/EntityStore';
import { FROM_CACHE, nextTimestamp } from '@/app/sync/logicalClock';
import { type MutationQueue, mutationQueueOf } from '@/app/sync/MutationQueue';
import { photoKey } from '@/app/sync/photoKey';
import { texts } from '@/app/texts/texts';
import { serverNow } from '@/device/serverClock';
import type { PostStore } from '@/feed/store/PostStore';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { mediaOf, type PostMediaItem } from '@/feed/viewer/postMedia';
import { type People, peopleOf } from '@/people/People';
import type { Person } from '@/people/Person';
import type { PagedList } from '@/ui_kit/lists/PagedList';
import { privateAlbumOf } from '../album/PrivateAlbum';
import { authorPosts, updateForFans } from '../posts/authorPosts';
import { HomeAlbum } from './HomeAlbum';
import { HomeCover } from './HomeCover';
import { toggleFollow } from './toggleFollow';

/** Mutations that change how many people follow each other. */
const relationMutations = ['follow', 'removeFollower', 'block'] as const;

/**
 * A user's page, with their profile, private album and latest posts. Shows cached data until the server
 * answers.
 */
export class UserHomeController implements PageController {
  readonly followCounts = new CachedQuery(() => SnsRelation.getStatistics(this.userId));
  /** Whether a part of the page failed to load. The page then retries. */
  hasFailed = false;
  readonly cover: HomeCover;
  readonly album: HomeAlbum;
  /** The ids of the user's latest posts. The posts themselves are in `posts`. */
  readonly postList: PagedList<number>;
  readonly posts: PostStore;
  private hidesDistance = false;
  /** False while only a photo covers this page. Closing a photo must not count as another visit. */
  private isCoveredByPage = false;
  private readonly people: People;
  private readonly homepages: EntityStore<number, GetHomepageReply>;
  private readonly mutationQueue: MutationQueue;
  private readonly loading = new SingleFlight(() => this.loadAll());
  private readonly visiting = new SingleFlight(() => this.visit());

  constructor(
    private readonly services: Services,
    private props: PageProps<'/user_user_home'>,
  ) {
    this.people = peopleOf(services);
    this.mutationQueue = mutationQueueOf(services);
    this.homepages = new EntityStore<number, GetHomepageReply>(this.mutationQueue, {
      background: (backgroundImage) => ({ backgroundImage }),
      // The avatar is stored in `people`.
      profile: ({ avatar, ...changes }) => changes,
      albumAccess: (allowedAlbumPermission) => ({ allowedAlbumPermission }),
    });
    this.cover = new HomeCover(services, this);
    this.album = new HomeAlbum(services, this);
    this.postList = authorPosts(services, this);
    this.posts = postStoreOf(services);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get userId(): number {
    return this.props.userId;
  }

  /** The part of the profile that only this page shows. The rest is in `person`. */
  get homepage(): GetHomepageReply | undefined {
    return this.homepages.get(this.userId);
  }

  get person(): Person {
    return this.people.get(this.userId);
  }

  get isOwn(): boolean {
    return this.userId === this.services.currentUser.userId;
  }

  /** If a list has loaded a newer avatar than this page, returns the small version from that list. */
  get fullSizeAvatar(): string {
    const { avatar } = this.person;
    const fullSize = this.homepage?.avatar ?? '';
    const isCurrent = photoKey(fullSize) === photoKey(avatar);
    return isCurrent ? fullSize : avatar;
  }

  /** Prefers the distance from the previous page, because the map measures it to the user's pin. */
  get distance(): string {
    return this.hidesDistance ? '' : this.props.distance || this.person.distance;
  }

  /** Whether the account was deleted or banned. */
  get isUnavailable(): boolean {
    return this.person.isDeleted || this.person.isUnavailable;
  }

  /** The photos and videos of the user's latest posts, except forwarded posts. */
  get media(): PostMediaItem[] {
    const { postList, posts, userId } = this;
    return postList.items.flatMap((id) => {
      const { post, forward } = posts.entry(id) ?? {};
      const isOwnPost = post?.authorId === userId && !forward;
      return post && isOwnPost && posts.isAvailable(id) ? mediaOf(post) : [];
    });
  }

  ready(): Disposer[] {
    void this.restore();
    void this.load();
    return [
      () => this.homepages.end(),
      this.cover.ready(),
      this.album.onUnlocked(() => {
        if (!this.isCoveredByPage) this.album.refresh();
      }),
      updateForFans(this.services, this, this.postList),
      ...relationMutations.map((name) => this.mutationQueue.onSettled(name, this.onRelationChange)),
      reaction(() => texts.language, this.load),
      this.services.device.lifecycle.afterLongAbsence(this.refreshWithoutVisit),
      reaction(
        () => this.person.isBlocking,
        (isBlocking) => {
          if (!isBlocking) void this.loadUnblocked();
        },
      ),
      // The user may have edited their own profile.
      reaction(
        () => this.isOwn && this.services.currentUser.profile,
        () => void (this.hasFailed ? this.load() : this.visit()),
      ),
    ];
  }

  onVisible(): Disposer {
    // `onReopen` has already started a visit if a link led back to this page.
    const isVisiting = this.visiting.isRunning;
    if (this.isCoveredByPage && !isVisiting) this.album.refresh();
    this.isCoveredByPage = false;
    return () => {
      const cover = navigator.openLayers.findLast(({ kind }) => kind === 'page' || kind === 'viewer');
      this.isCoveredByPage = cover?.kind !== 'viewer';
    };
  }

  /** Runs when a link leads back to this page, such as the user's name in a chat above this page. */
  onReopen(opened: PageProps<'/user_user_home'>): void {
    this.props = opened;
    void this.update();
  }

  private onRelationChange(userId: number): void {
    if (this.isOwn || userId === this.userId) void this.loadFollowCounts();
  }

  private refreshWithoutVisit(): void {
    // The Me tab refreshes the user's own page itself.
    if (this.isOwn || this.isUnavailable) return;
    // Only a visit would tell whether the user is still online.
    this.people.merge({ userId: this.userId, isOnline: false, onlineTime: '' });
    void this.loadFollowCounts();
    void this.postList.prependNew();
  }

  /**
   * Loads the whole page again, even if it is already loading: that response may be in the previous language,
   * or from before a block ended.
   */
  load(): Promise<void> {
    this.loading.forget();
    return this.loading.run();
  }

  private async loadAll(): Promise<void> {
    this.hasFailed = false;
    const homepage = await this.visit();
    const { services, userId, person } = this;
    if (person.isDeleted) removeFootprint(services, 'user', userId).catch(services.reportError);
    if (this.isUnavailable) return;
    if (homepage) this.addToFootprints(homepage).catch(services.reportError);
    runInAction(() => {
      this.hasFailed = !homepage;
    });
    await Promise.all([this.loadFollowCounts(), this.postList.refresh()]);
    runInAction(() => {
      this.hasFailed ||= this.postList.failed;
    });
  }

  /** Loads only what is new. If the page hasn't loaded completely yet, that is done first. */
  async update(): Promise<void> {
    if (this.hasFailed || this.loading.isRunning) return this.loading.run();
    await Promise.all([this.visiting.run(), this.loadFollowCounts(), this.postList.prependNew()]);
  }

  /** The server returns no posts of blocked users, so it has to confirm the unblocking first. */
  private async loadUnblocked(): Promise<void> {
    await this.mutationQueue.flush('block');
    await this.load();
  }

  toggleFollow(): Promise<void> {
    return toggleFollow(this.people, this.userId);
  }

  unblock(): Promise<boolean> {
    return this.people.unblock(this.userId);
  }

  /**
   * Fetches the profile. The server counts this as a visit, which the profile's owner sees unless the visitor
   * is incognito.
   */
  async visit(): Promise<GetHomepageReply | undefined> {
    const { mutationQueue } = this;
    const { userId, shadowNumber: pinNumber } = this.props;
    // If the user has just turned on incognito mode, the server must confirm that before the visit.
    await mutationQueue.flush('privacy');
    const isStillVisible = mutationQueue.pendingValue('privacy', 'StealthMode') === true;
    if (isStillVisible && !this.isOwn) return undefined;
    const requestedAt = nextTimestamp();
    const onMissing = () => this.people.patch({ userId, isDeleted: true });
    const homepage = await User.getHomepage(userId, pinNumber, onMissing);
    if (homepage) runInAction(() => this.merge(homepage, requestedAt));
    return homepage;
  }

  private merge(reply: GetHomepageReply, requestedAt: number): void {
    this.homepages.merge(this.userId, reply, requestedAt);
    this.hidesDistance = requestedAt !== FROM_CACHE && reply.distance === '';
    if (this.isOwn) privateAlbumOf(this.services).merge(reply.privateAlbum, requestedAt);
    const isUnavailable = reply.status > UserStatus.NormalUser;
    const isDeleted = reply.status > UserStatus.FrozenUser;
    this.people.merge({ ...this.homepage, isUnavailable, isDeleted }, requestedAt);
  }

  /** Shows the cached profile until the server answers, unless its owner had blocked the visitor. */
  private async restore(): Promise<void> {
    const { userId } = this;
    void this.postList.restore();
    void this.followCounts.restore();
    const homepage = await cachedReply(() => User.getHomepage(userId));
    const hasServerAnswered = this.homepage !== undefined;
    if (!homepage || homepage.isBlocked || hasServerAnswered) return;
    runInAction(() => {
      this.merge(this.isOwn ? homepage : withoutPrivateContent(homepage), FROM_CACHE);
    });
  }

  async loadFollowCounts(): Promise<void> {
    // The counts must include the follows and blocks that the server hasn't received yet.
    await this.mutationQueue.flush(...relationMutations);
    await this.followCounts.load();
  }

  private async addToFootprints(homepage: GetHomepageReply): Promise<void> {
    if (this.isOwn) return;
    const { userId, imUid, nickname, avatar, age, height, weight, role, isVerified } = homepage;
    await addFootprint(this.services, 'user', {
      user_id: userId,
      im_uid: imUid,
      nickname,
      avatar,
      age,
      height,
      weight,
      role,
      vip_level: this.person.vipLevel,
      is_verified: isVerified,
      timestamp: serverNow(),
    });
  }
}

/**
 * Replaces the private photos of a cached profile by placeholders, because the visitor's access may have
 * ended since.
 */
const withoutPrivateContent = (homepage: GetHomepageReply): GetHomepageReply => ({
  ...homepage,
  privateAlbum: homepage.privateAlbum.map(() => ''),
  openPrivateAlbum: false,
  preventSaveAvatarAlbum: true,
});
