import { create, equals, type JsonObject } from '@bufbuild/protobuf';
import { action, compareStructural, makeAutoObservable, reaction, runInAction } from 'mobx';
import { checkAvatarFace, type FaceCheck } from '@/account/face/findFace';
import { submitLateFace } from '@/account/face/submitLateFace';
import { cachedReply } from '@/api/client/cachedReply';
import { isAvatarUnderReview } from '@/api/client/search';
import { User } from '@/api/client/user';
import { type GetInfoReply, GetInfoReplySchema, Mbti } from '@/api/schema/gen/user/v1/user_pb';
import type { Disposer } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { autosaveDraft } from '@/app/stores/autosaveDraft';
import { FROM_CACHE, nextTimestamp } from '@/app/sync/logicalClock';
import { type MutationQueue, mutationQueueOf } from '@/app/sync/MutationQueue';
import type { ProfileChanges } from '@/app/sync/mutations';
import { t } from '@/app/texts/texts';
import { isLocalPath, type LocalFile, type LocalPath } from '@/device/files';
import { signUrlIfNeeded, toWebUrl } from '@/media/signedUrls';
import { uploadImage } from '@/media/upload/uploadImage';
import { peopleOf } from '@/people/People';
import { confirmDiscard } from '@/ui_kit/dialogs/confirmDiscard';
import { showBanNotice } from '@/ui_kit/dialogs/showBanNotice';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showToast } from '@/ui_kit/feedback/overlay';
import { type PrivateAlbum, privateAlbumOf } from '../album/PrivateAlbum';
import { profileCompletion } from './profileCompletion';

export const MIN_NICKNAME_LENGTH = 2;

/** The controller of the profile editor. Nothing is sent to the server before `save`. */
export class ProfileEditController {
  private serverProfile?: GetInfoReply = undefined;
  /** The fields that the user has edited. Responses don't override them. */
  private changes: ProfileChanges = {};
  /** For the fields of a restored draft: the server's values from when the draft was written. */
  private draftBase: ProfileChanges = {};
  hasFailed = false;
  /** Files that exist only for this page, and are deleted when it closes. */
  private readonly pickedPictures = new Set<LocalPath>();
  /** Checks whether the new avatar shows a face. Starts early, because it takes a while. */
  private faceCheck?: FaceCheck = undefined;
  private readonly album: PrivateAlbum;
  private readonly mutationQueue: MutationQueue;
  private readonly action: BlockingAction;

  constructor(
    private readonly services: Services,
    private readonly leave: () => void,
  ) {
    this.album = privateAlbumOf(services);
    this.mutationQueue = mutationQueueOf(services);
    this.action = new BlockingAction(services.reportError);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  private get userId(): number {
    return this.services.currentUser.userId;
  }

  get profile(): GetInfoReply | undefined {
    return (
      this.serverProfile && create(GetInfoReplySchema, { ...this.serverProfile, ...this.currentChanges })
    );
  }

  /** The changes without the fields of a restored draft that were saved on another device since. */
  private get currentChanges(): ProfileChanges {
    const { serverProfile, draftBase, changes } = this;
    const isCurrent = (field: keyof ProfileChanges) =>
      !serverProfile || !(field in draftBase) || compareStructural(serverProfile[field], draftBase[field]);
    return Object.fromEntries(
      Object.entries(changes).filter(([field]) => isCurrent(field as keyof ProfileChanges)),
    );
  }

  get hasChanges(): boolean {
    const { serverProfile, profile } = this;
    if (!serverProfile || !profile) return false;
    return !equals(GetInfoReplySchema, serverProfile, profile);
  }

  /**
   * What to restore at the next visit. Pictures aren't included, because their files are deleted with this
   * page. Undefined if the user has changed everything back.
   */
  private get draft(): JsonObject | undefined {
    if (this.serverProfile && !this.hasChanges) return undefined;
    const { avatar, isFace, backgroundImage, ...typed } = this.currentChanges;
    const fields = Object.keys(typed) as (keyof ProfileChanges)[];
    if (fields.length === 0) return undefined;
    const { serverProfile = this.draftBase } = this;
    return {
      ...typed,
      before: Object.fromEntries(fields.map((field) => [field, serverProfile[field]])),
    } as JsonObject;
  }

  get completion(): number {
    return this.profile ? profileCompletion(this.profile, this.album.photos.length) : 0;
  }

  ready(): Disposer[] {
    const { currentUser, cache } = this.services;
    void this.restore();
    void this.load();
    return [
      autosaveDraft(cache, currentUser.unsentKey('profile_draft'), {
        read: () => this.draft,
        restore: action(({ before = {}, ...draft }: ProfileChanges & { before?: ProfileChanges }) => {
          this.draftBase = before;
          this.changes = { ...draft, ...this.changes };
        }),
      }),
      // The avatar changes when its review ends: it is approved or removed.
      reaction(
        () => currentUser.profile.avatar,
        (avatar) => {
          if (this.serverProfile)
            this.serverProfile = create(GetInfoReplySchema, { ...this.serverProfile, avatar });
        },
      ),
    ];
  }

  close(): void {
    this.services.device.files.remove(...this.pickedPictures).catch(this.services.reportError);
  }

  /** Resolves to false if the request fails. The user has then seen an error message. */
  async load(): Promise<boolean> {
    this.hasFailed = false;
    const requestedAt = nextTimestamp();
    const profile = await User.getInfo();
    runInAction(() => {
      if (profile) this.merge(profile, requestedAt);
      this.hasFailed = !this.serverProfile;
    });
    return profile !== undefined;
  }

  change(changes: ProfileChanges): void {
    for (const picture of [changes.avatar, changes.backgroundImage]) {
      if (picture && isLocalPath(picture)) this.pickedPictures.add(picture);
    }
    this.changes = { ...this.changes, ...changes };
    for (const field of Object.keys(changes) as (keyof ProfileChanges)[]) delete this.draftBase[field];
  }

  setAvatar({ path, file }: LocalFile): void {
    this.change({ avatar: path });
    this.faceCheck = checkAvatarFace(file);
  }

  /**
   * Resolves to whether the account may edit its public texts and pictures, and shows a notice if it's banned
   * from that. Also resolves to false while an earlier check is running, so that a double tap opens only one
   * page.
   */
  async checkEditAllowed(): Promise<boolean> {
    const ban = await this.action.run(() => this.services.bans.getProfileEditBan());
    if (ban?.isBan) await showBanNotice(ban);
    return ban !== undefined && !ban.isBan;
  }

  async checkAvatarChangeAllowed(): Promise<boolean> {
    if (!(await this.checkEditAllowed())) return false;
    const isInReview = isAvatarUnderReview(this.profile ?? { avatar: '' });
    if (isInReview) showToast(t('avatarReviewWait'));
    return !isInReview;
  }

  async confirmLeave(): Promise<void> {
    if (this.hasChanges && !(await confirmDiscard())) return;
    this.clearChanges();
    this.leave();
  }

  async save(): Promise<void> {
    const { profile } = this;
    if (!profile) return;
    if (profile.nickname.length < MIN_NICKNAME_LENGTH) return showToast(t('nicknameTooShort'));
    if (!(await this.checkEditAllowed())) return;
    await this.action.run(async () => {
      if (!(await this.uploadPictures())) return;
      const { mutationQueue, userId, serverProfile } = this;
      const changes = { ...mutationQueue.pendingValue('profile', userId), ...this.currentChanges };
      const previousValues = Object.fromEntries(
        Object.keys(changes).map((field) => [field, serverProfile![field as keyof ProfileChanges]]),
      );
      if (!(await mutationQueue.mutate('profile', userId, changes, previousValues))) return;
      void submitLateFace(this.services, this.faceCheck);
      await this.showSavedProfile(this.profile!);
      this.clearChanges();
      this.leave();
    });
  }

  private clearChanges(): void {
    this.changes = {};
  }

  private async restore(): Promise<void> {
    const cached = await cachedReply(() => User.getInfo());
    runInAction(() => {
      if (cached && !this.serverProfile) this.merge(cached, FROM_CACHE);
    });
  }

  private merge(profile: GetInfoReply, requestedAt: number): void {
    const newerChanges = this.mutationQueue.reconcile('profile', this.userId, {}, requestedAt);
    this.serverProfile = create(GetInfoReplySchema, { ...profile, ...newerChanges });
    this.album.merge(profile.privateAlbum, requestedAt);
  }

  /**
   * Replaces the local paths by the uploaded ones, so that a retry of `save` doesn't upload the pictures
   * again.
   */
  private async uploadPictures(): Promise<boolean> {
    const { avatar, backgroundImage } = this.profile!;
    try {
      if (isLocalPath(avatar)) {
        const file = await this.services.openMedia(avatar);
        const path = await uploadImage(file, 'profile');
        this.change({ avatar: path, isFace: await this.faceCheck?.waitForFace() });
      }
      if (isLocalPath(backgroundImage)) {
        const file = await this.services.openMedia(backgroundImage);
        this.change({ backgroundImage: await uploadImage(file, 'profile') });
      }
      return true;
    } catch (error) {
      showToast(t('serviceUnavailable'));
      this.services.reportError(error);
      return false;
    }
  }

  /** Updates the user's name and pictures in the app before the server's next response contains them. */
  private async showSavedProfile(saved: GetInfoReply): Promise<void> {
    const { nickname, avatar, backgroundImage, intro, mbti } = saved;
    const { currentUser, store } = this.services;
    const avatarUrl = await signUrlIfNeeded(toWebUrl(avatar)).catch(() => undefined);
    runInAction(() => {
      currentUser.profile.nickname = nickname;
      if (avatarUrl) currentUser.profile.avatar = avatarUrl;
    });
    peopleOf(this.services).patch({ userId: this.userId, nickname, backgroundImage, intro });
    if (mbti !== Mbti.UNKNOWN) await store.setInt('my_mbti', mbti);
  }
}
