import { create, type JsonObject } from '@bufbuild/protobuf';
import { makeAutoObservable, reaction, runInAction } from 'mobx';
import { MIN_NICKNAME_LENGTH } from '@/account/profile/nickname';
import { cachedReply } from '@/api/client/cachedReply';
import { User } from '@/api/client/user';
import { type GetInfoReply, GetInfoReplySchema } from '@/api/schema/gen/user/v1/user_pb';
import { isUnderReview } from '@/app/addresses';
import type { Disposer } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { autosaveDraft } from '@/app/stores/autosaveDraft';
import { FROM_CACHE, nextTimestamp } from '@/app/sync/logicalClock';
import { type MutationQueue, mutationQueueOf } from '@/app/sync/MutationQueue';
import type { ProfileChanges } from '@/app/sync/mutations';
import { t } from '@/app/texts/texts';
import type { LocalFile } from '@/device/files';
import { signUrlIfNeeded, toWebUrl } from '@/media/signedUrls';
import { peopleOf } from '@/people/People';
import { confirmDiscard } from '@/ui_kit/dialogs/confirmDiscard';
import { showBanNotice } from '@/ui_kit/dialogs/showBanNotice';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showToast } from '@/ui_kit/feedback/overlay';
import { showAndReportError } from '@/ui_kit/feedback/showAndReportError';
import { type OwnAlbum, ownAlbumOf } from '../album/OwnAlbum';
import { PickedPictures } from './PickedPictures';
import { fieldsOf, ProfileDraft, pickFields, type StoredDraft } from './ProfileDraft';
import { profileCompletion } from './profileCompletion';

/** The controller of the profile editor. Nothing is sent to the server before `save`. */
export class ProfileEditController {
  /** Whether there is no profile to show because the request failed. */
  hasFailed = false;
  private readonly draft = new ProfileDraft();
  private readonly pictures: PickedPictures;
  private readonly album: OwnAlbum;
  private readonly mutationQueue: MutationQueue;
  private readonly action: BlockingAction;

  constructor(
    private readonly services: Services,
    private readonly leave: () => void,
  ) {
    this.pictures = new PickedPictures(services);
    this.album = ownAlbumOf(services);
    this.mutationQueue = mutationQueueOf(services);
    this.action = new BlockingAction(services.reportError);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  private get userId(): number {
    return this.services.currentUser.userId;
  }

  /** The profile with the user's unsaved changes. Undefined until the profile has loaded. */
  get profile(): GetInfoReply | undefined {
    return this.draft.profile;
  }

  get hasChanges(): boolean {
    return this.draft.hasChanges;
  }

  get completion(): number {
    return this.profile ? profileCompletion(this.profile, this.album.photos.length) : 0;
  }

  ready(): Disposer[] {
    const { draft } = this;
    const { currentUser, cache } = this.services;
    void this.restoreCached();
    void this.load();
    return [
      autosaveDraft(cache, currentUser.unsentKey('profile_draft'), {
        read: () => draft.snapshot as JsonObject | undefined,
        restore: (stored: StoredDraft) => draft.restore(stored),
      }),
      // Updates the avatar if the server approves or removes it while the editor is open.
      reaction(
        () => currentUser.profile.avatar,
        (avatar) => {
          const { serverProfile } = draft;
          if (serverProfile) draft.setServerProfile(create(GetInfoReplySchema, { ...serverProfile, avatar }));
        },
      ),
    ];
  }

  close(): void {
    this.pictures.deleteFiles();
  }

  /** Resolves to false if the request fails. The API client shows the error. */
  async load(): Promise<boolean> {
    this.hasFailed = false;
    const requestedAt = nextTimestamp();
    const profile = await User.getInfo();
    runInAction(() => {
      if (profile) this.merge(profile, requestedAt);
      this.hasFailed = !this.profile;
    });
    return profile !== undefined;
  }

  change(changes: ProfileChanges): void {
    this.pictures.add(changes);
    this.draft.edit(changes);
  }

  setAvatar({ path, file }: LocalFile): void {
    this.change({ avatar: path });
    this.pictures.startFaceCheck(file);
  }

  /**
   * Checks whether the account is banned from editing its public profile, and explains the ban if it is.
   * If the server can't be reached, the last known bans count. Resolves to false while an earlier check is
   * running, so that a double tap opens only one page.
   */
  async checkEditAllowed(): Promise<boolean> {
    const ban = await this.action.run(() => this.services.bans.getProfileEditBan());
    if (ban?.isBan) await showBanNotice(ban);
    return ban !== undefined && !ban.isBan;
  }

  async checkAvatarChangeAllowed(): Promise<boolean> {
    if (!(await this.checkEditAllowed())) return false;
    const isInReview = isUnderReview(this.profile?.avatar ?? '');
    if (isInReview) showToast(t('avatarReviewWait'));
    return !isInReview;
  }

  async confirmLeave(): Promise<void> {
    if (this.hasChanges && !(await confirmDiscard())) return;
    this.draft.discardEdits();
    this.leave();
  }

  async save(): Promise<void> {
    const { profile } = this;
    if (!profile) return;
    if (profile.nickname.length < MIN_NICKNAME_LENGTH) return showToast(t('nicknameTooShort'));
    if (!(await this.checkEditAllowed())) return;
    await this.action.run(() => this.submitChanges());
  }

  /**
   * Saves the changes and closes the editor. If the server can't be reached, the changes are sent later. If
   * the server refuses them, the editor stays open.
   */
  private async submitChanges(): Promise<void> {
    const { mutationQueue, userId, draft } = this;
    const { signal } = this.services.currentUser.session;
    if (!(await this.uploadPictures())) return;
    // If an earlier save is still pending, this one replaces it, so include the earlier changes.
    const changes = { ...mutationQueue.pendingValue('profile', userId), ...draft.changes };
    const previousValues = pickFields(draft.serverProfile!, fieldsOf(changes));
    const isSaved = await mutationQueue.mutate('profile', userId, { from: previousValues, to: changes });
    // Another user may have logged in since. The changes are then sent after this account's next login.
    if (!isSaved || signal.aborted) return;
    void this.pictures.submitLateFace();
    await this.showSavedProfile(this.profile!);
    draft.discardEdits();
    this.leave();
  }

  private async restoreCached(): Promise<void> {
    const cached = await cachedReply(() => User.getInfo());
    runInAction(() => {
      if (cached && !this.profile) this.merge(cached, FROM_CACHE);
    });
  }

  private merge(profile: GetInfoReply, requestedAt: number): void {
    const newerChanges = this.mutationQueue.userValue('profile', this.userId, { since: requestedAt });
    this.draft.setServerProfile(create(GetInfoReplySchema, { ...profile, ...newerChanges }));
    this.album.merge(profile.privateAlbum, requestedAt);
  }

  /** Uploads new pictures. If that fails, shows an error and resolves to false. */
  private async uploadPictures(): Promise<boolean> {
    try {
      await this.pictures.upload(this.profile!, this.change);
      return true;
    } catch (error) {
      showAndReportError(error, this.services.reportError, 'serviceUnavailable');
      return false;
    }
  }

  /** Updates the profile everywhere in the app, without waiting for the server's next response. */
  private async showSavedProfile(saved: GetInfoReply): Promise<void> {
    const { nickname, avatar, backgroundImage, intro, mbti } = saved;
    const { currentUser, store } = this.services;
    const avatarUrl = await signUrlIfNeeded(toWebUrl(avatar)).catch(() => undefined);
    runInAction(() => {
      // `People` takes the user's own name and avatar from here.
      currentUser.profile.nickname = nickname;
      if (avatarUrl) currentUser.profile.avatar = avatarUrl;
    });
    peopleOf(this.services).patch({ userId: this.userId, backgroundImage, intro });
    await store.setInt('my_mbti', mbti);
  }
}
