import { makeAutoObservable, reaction, runInAction } from 'mobx';
import { cachedReply } from '@/api/client/callApi';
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
import { darkTint } from '@/device/pictures/darkTint';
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
import { toggleFollow } from './toggleFollow';

const DEFAULT_TINT = '#003670';

/** The user's actions that change the numbers of followers. */
const relationMutations = ['follow', 'removeFollower', 'block'] as const;

/**
 * A user's page, with their profile, private album and latest posts. Shows cached data until the server
 * answers.
 */
export class UserHomeController implements PageController {
  readonly followCounts = new CachedQuery(() => SnsRelation.getStatistics(this.userId));
  /** The colour into which the cover picture fades. It is derived from the picture if that is dark. */
  tint = DEFAULT_TINT;
  /** Whether the whole cover is shown instead of the page's content. */
  isCoverOpen = false;
  /** Whether a part of the page failed to load. The page then retries. */
  hasFailed = false;
  private hidesDistance = false;
  /** False if only a photo covers this page. Closing it must not count as another visit. */
  private isCoveredByPage = false;
  readonly postList: PagedList<number>;
  readonly posts: PostStore;
  readonly album: HomeAlbum;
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
    this.posts = postStoreOf(services);
    this.album = new HomeAlbum(services, this);
    this.postList = authorPosts(services, this);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get userId(): number {
    return this.props.userId;
  }

  /** The data that only this page shows. The rest is in `people`. */
  get homepage(): GetHomepageReply | undefined {
    return this.homepages.get(this.userId);
  }

  get person(): Person {
    return this.people.get(this.userId);
  }

  get isOwn(): boolean {
    return this.userId === this.services.currentUser.userId;
  }

  /**
   * Lists contain small versions of avatars. If a list has loaded a newer avatar than this page, it is used
   * instead.
   */
  get fullSizeAvatar(): string {
    const { avatar } = this.person;
    const full = this.homepage?.avatar ?? '';
    return photoKey(full) === photoKey(avatar) ? full : avatar;
  }

  /** The distance that the previous page has shown, because the map measures it to the user's pin. */
  get distance(): string {
    return this.hidesDistance ? '' : this.props.distance || this.person.distance;
  }

  /** Whether the account was deleted or banned. */
  get isUnavailable(): boolean {
    return this.person.isDeleted || this.person.isUnavailable;
  }

  /** The photos and videos of the user's own visible posts, without forwarded ones. */
  get media(): PostMediaItem[] {
    const { postList, posts, userId } = this;
    return postList.items.flatMap((id) => {
      const { post, forward } = posts.entry(id) ?? {};
      return post && !forward && post.authorId === userId && posts.isAvailable(id) ? mediaOf(post) : [];
    });
  }

  ready(): Disposer[] {
    void this.restore();
    void this.load();
    return [
      () => this.homepages.end(),
      this.album.onUnlocked(() => this.isCoveredByPage || this.album.refresh()),
      updateForFans(this.services, this, this.postList),
      ...relationMutations.map((name) =>
        this.mutationQueue.onSettled(name, (userId) => {
          if (this.isOwn || userId === this.userId) void this.loadFollowCounts();
        }),
      ),
      reaction(
        () => this.person.backgroundImage,
        (picture) => this.updateTint(picture),
        { fireImmediately: true },
      ),
      reaction(() => texts.language, this.load),
      this.services.device.lifecycle.afterLongAbsence(this.refreshWithoutVisit),
      reaction(
        () => this.person.isBlocking,
        (isBlocking) => !isBlocking && void this.loadUnblocked(),
      ),
      // The user may have edited their own profile.
      reaction(
        () => this.isOwn && this.services.currentUser.profile,
        () => void (this.hasFailed ? this.load() : this.visit()),
      ),
    ];
  }

  onVisible(): Disposer {
    // If a link led back to this page, `onReopen` fetches it already.
    if (this.isCoveredByPage && !this.visiting.isRunning) this.album.refresh();
    this.isCoveredByPage = false;
    return () => {
      const cover = navigator.openLayers.findLast(({ kind }) => kind === 'page' || kind === 'viewer');
      this.isCoveredByPage = cover?.kind !== 'viewer';
    };
  }

  /** Runs for example when the visitor taps the user's name in a chat that was opened from this page. */
  onReopen(opened: PageProps<'/user_user_home'>): void {
    this.props = opened;
    void this.update();
  }

  /**
   * Updates the page after a long absence without visiting the user again. Only a visit tells whether the
   * user is online, so that information is removed.
   */
  private refreshWithoutVisit(): void {
    // The Me tab refreshes itself.
    if (this.isOwn || this.isUnavailable) return;
    this.people.merge({ userId: this.userId, isOnline: false, onlineTime: '' });
    void this.loadFollowCounts();
    void this.postList.prependNew();
  }

  /**
   * Ignores pending requests: their responses may be in the previous language, or from before a block ended.
   */
  load(): Promise<void> {
    this.loading.forget();
    return this.loading.run();
  }

  private async loadAll(): Promise<void> {
    this.hasFailed = false;
    const homepage = await this.visit();
    runInAction(() => {
      this.hasFailed = !homepage && !this.isUnavailable;
    });
    const { services, userId, person } = this;
    if (person.isDeleted) removeFootprint(services, 'user', userId).catch(services.reportError);
    if (this.isUnavailable) return;
    if (homepage) this.recordVisit(homepage).catch(this.services.reportError);
    await Promise.all([this.loadFollowCounts(), this.postList.refresh()]);
    runInAction(() => {
      this.hasFailed ||= this.postList.failed;
    });
  }

  /** Fetches changes, unless the page is still loading. */
  async update(): Promise<void> {
    if (this.hasFailed || this.loading.isRunning) return this.loading.run();
    await Promise.all([this.visiting.run(), this.loadFollowCounts(), this.postList.prependNew()]);
  }

  /** The server returns no posts of blocked users, so it has to confirm the unblocking first. */
  private async loadUnblocked(): Promise<void> {
    await this.mutationQueue.flush('block');
    await this.load();
  }

  openCover(isOpen: boolean): void {
    this.isCoverOpen = isOpen;
  }

  toggleFollow(): Promise<void> {
    return toggleFollow(this.people, this.userId);
  }

  unblock(): Promise<boolean> {
    return this.people.unblock(this.userId);
  }

  /**
   * Fetches the homepage. The server counts this as a visit, which its owner sees unless the visitor is
   * incognito.
   */
  async visit(): Promise<GetHomepageReply | undefined> {
    const { userId, props: opened, mutationQueue } = this;
    // If the user has just turned on incognito mode, the server must confirm that before the visit.
    await mutationQueue.flush('privacy');
    if (!this.isOwn && mutationQueue.pendingValue('privacy', 'StealthMode')) return undefined;
    const requestedAt = nextTimestamp();
    const onMissing = () => this.people.patch({ userId, isDeleted: true });
    const homepage = await User.getHomepage(userId, opened.shadowNumber, onMissing);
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

  /** Shows the cached page until the server answers, except if its owner had blocked the visitor. */
  private async restore(): Promise<void> {
    const { userId } = this;
    void this.postList.restore();
    void this.followCounts.restore();
    const homepage = await cachedReply(() => User.getHomepage(userId));
    runInAction(() => {
      if (homepage && !homepage.isBlocked && !this.homepage)
        this.merge(this.isOwn ? homepage : withoutPrivateContent(homepage), FROM_CACHE);
    });
  }

  async loadFollowCounts(): Promise<void> {
    // The numbers must include what the user has just done.
    await this.mutationQueue.flush(...relationMutations);
    await this.followCounts.load();
  }

  private async recordVisit(homepage: GetHomepageReply): Promise<void> {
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

  private async updateTint(picture: string): Promise<void> {
    const file = picture && (await this.services.openMedia(picture).catch(() => undefined));
    const tint = file && (await darkTint(file));
    runInAction(() => {
      if (picture === this.person.backgroundImage) this.tint = tint || DEFAULT_TINT;
    });
  }
}

/**
 * Only the server knows whether the visitor may still see or save the private photos. Their places stay
 * reserved.
 */
const withoutPrivateContent = (homepage: GetHomepageReply): GetHomepageReply => ({
  ...homepage,
  privateAlbum: homepage.privateAlbum.map(() => ''),
  openPrivateAlbum: false,
  preventSaveAvatarAlbum: true,
});
