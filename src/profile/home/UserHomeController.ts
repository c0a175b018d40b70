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

/** What the user decides about somebody, here or on any other page, that changes how many follow whom. */
const relations = ['follow', 'removeFollower', 'block'] as const;

/** Somebody's page: his profile, his album and his latest posts. What is known of him shows at once. */
export class UserHomeController implements PageController {
  /** How many people he follows, and how many follow him. */
  readonly follows = new CachedQuery(() => SnsRelation.getStatistics(this.userId));
  /** The cover fades into its own colour, if that is a dark one. */
  tint = DEFAULT_TINT;
  /** The content has made way for the cover. */
  isCoverOpen = false;
  /** Something of the page couldn't be had: it is tried again. */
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
    private opened: PageProps<'/user_user_home'>,
  ) {
    this.people = peopleOf(services);
    this.mutationQueue = mutationQueueOf(services);
    this.homepages = new EntityStore<number, GetHomepageReply>(this.mutationQueue, {
      background: (backgroundImage) => ({ backgroundImage }),
      // His face comes with his profile.
      profile: ({ avatar, ...changes }) => changes,
      albumAccess: (allowedAlbumPermission) => ({ allowedAlbumPermission }),
    });
    this.posts = postStoreOf(services);
    this.album = new HomeAlbum(services, this);
    this.postList = authorPosts(services, this);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get userId(): number {
    return this.opened.userId;
  }

  /** What only this page shows of him; the rest lives in `people`. */
  get homepage(): GetHomepageReply | undefined {
    return this.homepages.get(this.userId);
  }

  get person(): Person {
    return this.people.get(this.userId);
  }

  get isOwn(): boolean {
    return this.userId === this.services.currentUser.userId;
  }

  /** His picture in its full size: lists know it smaller, and may know a newer one. */
  get face(): string {
    const { avatar } = this.person;
    const full = this.homepage?.avatar ?? '';
    return photoKey(full) === photoKey(avatar) ? full : avatar;
  }

  /** As whoever led here knew it, if he did: a map measures to a pin of his. He may have hidden it since. */
  get distance(): string {
    return this.hidesDistance ? '' : this.opened.distance || this.person.distance;
  }

  /** His account has ended, or was closed. */
  get isGone(): boolean {
    return this.person.isInvalid || this.person.isShut;
  }

  /** All photos and videos of his posts that are to be seen. What he only forwarded is somebody else's. */
  get media(): PostMediaItem[] {
    const { postList, posts, userId } = this;
    return postList.items.flatMap((id) => {
      const { post, forward } = posts.entry(id) ?? {};
      return post && !forward && post.authorId === userId && posts.isShown(id) ? mediaOf(post) : [];
    });
  }

  ready(): Disposer[] {
    void this.restore();
    void this.load();
    return [
      () => this.homepages.end(),
      this.album.onUnlocked(() => this.isCoveredByPage || this.album.refresh()),
      updateForFans(this.services, this, this.postList),
      ...relations.map((name) =>
        this.mutationQueue.onSettled(name, (userId) => {
          if (this.isOwn || userId === this.userId) void this.countFollows();
        }),
      ),
      reaction(
        () => this.person.backgroundImage,
        (picture) => this.findTint(picture),
        { fireImmediately: true },
      ),
      reaction(() => texts.language, this.load),
      this.services.device.lifecycle.afterLongAway(this.lookAgain),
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

  /** Whoever taps his name in a chat that was opened here visits him again: he may have just told of a new photo. */
  onReopen(opened: PageProps<'/user_user_home'>): void {
    this.opened = opened;
    void this.update();
  }

  /** Whether he is online only a visit would tell. */
  private lookAgain(): void {
    // The Me tab looks by itself.
    if (this.isOwn || this.isGone) return;
    this.people.merge({ userId: this.userId, isOnline: false, onlineTime: '' });
    void this.countFollows();
    void this.postList.prependNew();
  }

  /** What was asked for before may be in another language, or from before a block ended. */
  load(): Promise<void> {
    this.loading.forget();
    return this.loading.run();
  }

  private async loadAll(): Promise<void> {
    this.hasFailed = false;
    const homepage = await this.visit();
    runInAction(() => {
      this.hasFailed = !homepage && !this.isGone;
    });
    const { services, userId, person } = this;
    if (person.isInvalid) removeFootprint(services, 'user', userId).catch(services.reportError);
    if (this.isGone) return;
    if (homepage) this.recordVisit(homepage).catch(this.services.reportError);
    await Promise.all([this.countFollows(), this.postList.refresh()]);
    runInAction(() => {
      this.hasFailed ||= this.postList.failed;
    });
  }

  /** What others have done meanwhile, and another phone of his. A page that still loads brings that by itself. */
  async update(): Promise<void> {
    if (this.hasFailed || this.loading.isRunning) return this.loading.run();
    await Promise.all([this.visiting.run(), this.countFollows(), this.postList.prependNew()]);
  }

  /** To whom he blocks the server shows nothing: it must have heard first. */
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

  /** He hears of it, unless this user is incognito. */
  async visit(): Promise<GetHomepageReply | undefined> {
    const { userId, opened, mutationQueue } = this;
    // Whoever has just turned incognito leaves no trace here, nor while the server hasn't heard of it.
    await mutationQueue.flush('privacy');
    if (!this.isOwn && mutationQueue.pendingValue('privacy', 'StealthMode')) return undefined;
    const requestedAt = nextTimestamp();
    const onMissing = () => this.people.patch({ userId, isInvalid: true });
    const homepage = await User.getHomepage(userId, opened.pinNumber, onMissing);
    if (homepage) runInAction(() => this.show(homepage, requestedAt));
    return homepage;
  }

  private show(reply: GetHomepageReply, requestedAt: number): void {
    this.homepages.merge(this.userId, reply, requestedAt);
    this.hidesDistance = requestedAt !== FROM_CACHE && reply.distance === '';
    if (this.isOwn) privateAlbumOf(this.services).show(reply.privateAlbum, requestedAt);
    const [isShut, isInvalid] = [reply.status > UserStatus.NormalUser, reply.status > UserStatus.FrozenUser];
    this.people.merge({ ...this.homepage, isShut, isInvalid }, requestedAt);
  }

  /** What the last visit showed, until the server answers: nothing to whom he had blocked. */
  private async restore(): Promise<void> {
    const { userId } = this;
    void this.postList.restore();
    void this.follows.restore();
    const homepage = await cachedReply(() => User.getHomepage(userId));
    runInAction(() => {
      if (homepage && !homepage.isBlocked && !this.homepage)
        this.show(this.isOwn ? homepage : withoutRights(homepage), FROM_CACHE);
    });
  }

  async countFollows(): Promise<void> {
    // Whoever has just followed somebody looks whether it counts.
    await this.mutationQueue.flush(...relations);
    await this.follows.load();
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

  /** A cover that can't be read leaves the tint as it is. */
  private async findTint(picture: string): Promise<void> {
    const file = picture && (await this.services.openMedia(picture).catch(() => undefined));
    const tint = file && (await darkTint(file));
    runInAction(() => {
      if (picture === this.person.backgroundImage) this.tint = tint || DEFAULT_TINT;
    });
  }
}

/** Its photos keep their room. Whether the user may still see or save them only the server knows. */
const withoutRights = (homepage: GetHomepageReply): GetHomepageReply => ({
  ...homepage,
  privateAlbum: homepage.privateAlbum.map(() => ''),
  openPrivateAlbum: false,
  preventSaveAvatarAlbum: true,
});
