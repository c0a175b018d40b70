import { makeAutoObservable, runInAction } from 'mobx';
import { cachedReply } from '@/api/client/cachedReply';
import { User } from '@/api/client/user';
import { type GetHomepageReply, UserStatus } from '@/api/schema/gen/user/v1/user_pb';
import type { Disposer } from '@/app/navigation/Layer';
import type { PageProps } from '@/app/navigation/routeTable';
import type { Services } from '@/app/services';
import { addFootprint, removeFootprint } from '@/app/stores/footprints';
import { EntityStore } from '@/app/sync/EntityStore';
import { FROM_CACHE, nextTimestamp } from '@/app/sync/logicalClock';
import { type MutationQueue, mutationQueueOf } from '@/app/sync/MutationQueue';
import { photoKey } from '@/app/sync/photoKey';
import { serverNow } from '@/device/serverClock';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { type People, peopleOf } from '@/people/People';
import type { Person } from '@/people/Person';
import { ownAlbumOf } from '../album/OwnAlbum';

/** The profile on a user's page, as the signed-in user may see it. */
export class UserProfile {
  /** Whether the latest visit has failed. False while a new one is running. */
  hasFailed = false;
  /** The latest request for the profile, while it is running. */
  private visiting?: Promise<boolean> = undefined;
  private hidesDistance = false;
  private readonly people: People;
  private readonly detailsStore: EntityStore<number, GetHomepageReply>;
  private readonly mutationQueue: MutationQueue;

  constructor(
    private readonly services: Services,
    private page: PageProps<'/user_user_home'>,
  ) {
    this.people = peopleOf(services);
    this.mutationQueue = mutationQueueOf(services);
    this.detailsStore = new EntityStore<number, GetHomepageReply>(this.mutationQueue, {
      // Leave out the avatar, because it is stored in `people`.
      profile: ({ avatar, ...changes }) => changes,
      albumAccess: (allowedAlbumPermission) => ({ allowedAlbumPermission }),
    });
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    return [
      () => this.detailsStore.end(),
      this.mutationQueue.subscribe('like', (postId, isLiked, state) => {
        // A confirmed like was already counted while it was pending.
        if (state !== 'confirmed') this.countLike(postId, isLiked);
      }),
    ];
  }

  get userId(): number {
    return this.page.userId;
  }

  get isOwn(): boolean {
    return this.userId === this.services.currentUser.userId;
  }

  /** The part of the profile that the whole app shares, such as the name and who follows whom. */
  get person(): Person {
    return this.people.get(this.userId);
  }

  /** The part of the profile that only this page shows. Undefined until it has loaded. */
  get details(): GetHomepageReply | undefined {
    return this.detailsStore.get(this.userId);
  }

  /** Whether the account was deleted or banned. */
  get isUnavailable(): boolean {
    return this.person.isDeleted || this.person.isUnavailable;
  }

  /**
   * The distance that the previous page has shown, if there is one. If the visitor has tapped a pin (an extra
   * position on the map) of this user, this is the distance to the pin.
   */
  get distance(): string {
    return this.hidesDistance ? '' : this.page.distance || this.person.distance;
  }

  /**
   * Returns the full-size avatar, or the small version if a list has loaded a newer avatar than this page.
   */
  get fullSizeAvatar(): string {
    const { avatar } = this.person;
    const fullSize = this.details?.avatar ?? '';
    const isCurrent = photoKey(fullSize) === photoKey(avatar);
    return isCurrent ? fullSize : avatar;
  }

  get isVisiting(): boolean {
    return this.visiting !== undefined;
  }

  /** False until the profile has loaded, because its owner may have forbidden saving pictures. */
  get canSavePictures(): boolean {
    return this.details?.preventSaveAvatarAlbum === false;
  }

  /**
   * Call this when the page is opened again. The visitor may have tapped another pin (an extra position on
   * the map) of the same user.
   */
  setPage(page: PageProps<'/user_user_home'>): void {
    this.page = page;
  }

  /**
   * Fetches the profile, and updates the user's footprints (the browsing history). The server counts each
   * request as a visit, which the profile's owner sees unless the visitor is incognito.
   */
  async visit(): Promise<void> {
    const visiting = this.fetch();
    this.visiting = visiting;
    this.hasFailed = false;
    const isLoaded = await visiting;
    runInAction(() => {
      if (this.visiting !== visiting) return;
      this.visiting = undefined;
      this.hasFailed = !isLoaded;
    });
  }

  /** Resolves to false if the server can't be reached, or doesn't know yet that the visitor is incognito. */
  private async fetch(): Promise<boolean> {
    const { mutationQueue, services } = this;
    const { signal } = services.currentUser.session;
    const { userId, shadowNumber: pinNumber } = this.page;
    // Send the user's pending likes first, so that the reply includes them. If the user has just turned on
    // incognito mode, the server must know that, too.
    await mutationQueue.flush('like', 'privacy');
    const isStillVisible = mutationQueue.pendingValue('privacy', 'StealthMode') === true;
    if (isStillVisible && !this.isOwn) return false;
    const requestedAt = nextTimestamp();
    const onMissing = () => this.people.patch({ userId, isDeleted: true });
    const reply = await User.getHomepage(userId, pinNumber, onMissing);
    // Another user may have logged in since. Their album and footprints must not contain this reply.
    if (signal.aborted) return false;
    if (reply) this.merge(reply, requestedAt);
    if (!reply && !this.isUnavailable) return false;
    this.updateFootprints().catch(services.reportError);
    return true;
  }

  /**
   * Shows the cached profile until the server answers, but not if the profile's owner had blocked the user.
   */
  async restore(): Promise<void> {
    const { userId } = this;
    const cached = await cachedReply(() => User.getHomepage(userId));
    const hasServerAnswered = this.details !== undefined;
    if (!cached || cached.isBlocked || hasServerAnswered) return;
    this.merge(this.isOwn ? cached : withoutPrivateContent(cached), FROM_CACHE);
  }

  /** Updates the number of received likes without a visit. The server doesn't count likes on own posts. */
  private countLike(postId: number, isLiked: boolean): void {
    const { details, isOwn, userId } = this;
    const isByProfileOwner = postStoreOf(this.services).post(postId)?.authorId === userId;
    if (!details || isOwn || !isByProfileOwner) return;
    this.detailsStore.patch(userId, { likedCount: details.likedCount + (isLiked ? 1 : -1) });
  }

  /** Adds the user to the footprints, or removes them if their account was deleted. */
  private async updateFootprints(): Promise<void> {
    const { services, userId, person, details } = this;
    if (person.isDeleted) await removeFootprint(services, 'user', userId);
    if (this.isUnavailable || this.isOwn || !details) return;
    const { imUid, nickname, avatar, age, height, weight, role, isVerified } = details;
    await addFootprint(services, 'user', {
      user_id: userId,
      im_uid: imUid,
      nickname,
      avatar,
      age,
      height,
      weight,
      role,
      vip_level: person.vipLevel,
      is_verified: isVerified,
      timestamp: serverNow(),
    });
  }

  /**
   * Stores a reply for this page. Other pages also show the person's data and the signed-in user's own
   * private album, so this method also updates the stores that all pages share.
   */
  private merge(reply: GetHomepageReply, requestedAt: number): void {
    runInAction(() => {
      this.detailsStore.merge(this.userId, reply, requestedAt);
      this.hidesDistance = requestedAt !== FROM_CACHE && reply.distance === '';
      if (this.isOwn) ownAlbumOf(this.services).merge(reply.privateAlbum, requestedAt);
      // A status above `NormalUser` means that the account is suspended (`FrozenUser`) or deleted.
      const isUnavailable = reply.status > UserStatus.NormalUser;
      const isDeleted = reply.status > UserStatus.FrozenUser;
      // Unlike the reply, `details` contains the changes that the user has made since the request.
      this.people.merge({ ...this.details, isUnavailable, isDeleted }, requestedAt);
    });
  }
}

/**
 * Replaces the private photos of a cached profile with placeholders, because the visitor may have lost access
 * to them.
 */
const withoutPrivateContent = (profile: GetHomepageReply): GetHomepageReply => ({
  ...profile,
  privateAlbum: profile.privateAlbum.map(() => ''),
  openPrivateAlbum: false,
  preventSaveAvatarAlbum: true,
});
