import { create, equals, type JsonObject } from '@bufbuild/protobuf';
import { action, compareStructural, makeAutoObservable, reaction, runInAction } from 'mobx';
import { checkAvatarFace, type FaceCheck } from '@/account/face/findFace';
import { submitLateFace } from '@/account/face/submitLateFace';
import { cachedReply } from '@/api/client/callApi';
import { isUnderReview } from '@/api/client/search';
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
import { signUrlIfNeeded, webAddressOf } from '@/media/signedUrls';
import { uploadImage } from '@/media/upload/uploadImage';
import { peopleOf } from '@/people/People';
import { confirmDiscard } from '@/ui_kit/dialogs/confirmDiscard';
import { showBanNotice } from '@/ui_kit/dialogs/showBanNotice';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showToast } from '@/ui_kit/feedback/overlay';
import { type PrivateAlbum, privateAlbumOf } from '../album/PrivateAlbum';
import { profileCompletion } from './profileCompletion';

export const MIN_NICKNAME_LENGTH = 2;

/** The signed-in user's profile while he edits it. Nothing reaches the back end before he saves. */
export class ProfileEditController {
  /** As the back end has it. */
  private saved?: GetInfoReply = undefined;
  /** What the user has edited: a stale answer takes nothing of it. */
  private changes: ProfileChanges = {};
  /** What the profile said where an earlier visit has edited it. */
  private before: ProfileChanges = {};
  hasFailed = false;
  /** Pictures that are on the phone only for this page. */
  private readonly picked = new Set<LocalPath>();
  /** Looking for a face takes a while: it begins while the user still edits. */
  private face?: FaceCheck = undefined;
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
    return this.saved && create(GetInfoReplySchema, { ...this.saved, ...this.edited });
  }

  /** What was saved elsewhere since an earlier visit is newer than what that left unsaved. */
  private get edited(): ProfileChanges {
    const { saved, before, changes } = this;
    const isCurrent = (field: keyof ProfileChanges) =>
      !saved || !(field in before) || compareStructural(saved[field], before[field]);
    const current = Object.entries(changes).filter(([field]) => isCurrent(field as keyof ProfileChanges));
    return Object.fromEntries(current);
  }

  get hasChanges(): boolean {
    const { saved, profile } = this;
    return saved !== undefined && profile !== undefined && !equals(GetInfoReplySchema, saved, profile);
  }

  /** Without pictures: they leave the phone with this page. What was changed and changed back is none. */
  private get draft(): JsonObject | undefined {
    if (this.saved && !this.hasChanges) return undefined;
    const { avatar, isFace, backgroundImage, ...typed } = this.edited;
    const fields = Object.keys(typed) as (keyof ProfileChanges)[];
    if (fields.length === 0) return undefined;
    const { saved = this.before } = this;
    return {
      ...typed,
      before: Object.fromEntries(fields.map((field) => [field, saved[field]])),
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
          this.before = before;
          this.changes = { ...draft, ...this.changes };
        }),
      }),
      // Somebody has looked at the new face: it is shown to all, or gone.
      reaction(
        () => currentUser.profile.avatar,
        (avatar) => {
          if (this.saved) this.saved = create(GetInfoReplySchema, { ...this.saved, avatar });
        },
      ),
    ];
  }

  close(): void {
    this.services.device.files.remove(...this.picked).catch(this.services.reportError);
  }

  /** False after a failure, of which the user has been told. */
  async load(): Promise<boolean> {
    this.hasFailed = false;
    const requestedAt = nextTimestamp();
    const profile = await User.getInfo();
    runInAction(() => {
      if (profile) this.show(profile, requestedAt);
      this.hasFailed = !this.saved;
    });
    return profile !== undefined;
  }

  change(changes: ProfileChanges): void {
    for (const picture of [changes.avatar, changes.backgroundImage]) {
      if (picture && isLocalPath(picture)) this.picked.add(picture);
    }
    this.changes = { ...this.changes, ...changes };
    for (const field of Object.keys(changes) as (keyof ProfileChanges)[]) delete this.before[field];
  }

  setAvatar({ path, file }: LocalFile): void {
    this.change({ avatar: path });
    this.face = checkAvatarFace(file);
  }

  /**
   * Says so when the account may not edit what others read and see. A second tap while the server is asked
   * gets a no.
   */
  async mayEdit(): Promise<boolean> {
    const ban = await this.action.run(() => this.services.bans.getProfileEditBan());
    if (ban?.isBan) await showBanNotice(ban);
    return ban !== undefined && !ban.isBan;
  }

  async mayChangeAvatar(): Promise<boolean> {
    if (!(await this.mayEdit())) return false;
    const isWaiting = isUnderReview(this.profile ?? { avatar: '' });
    if (isWaiting) showToast(t('avatarReviewWait'));
    return !isWaiting;
  }

  /** Back asks first when something would be lost. */
  async askToLeave(): Promise<void> {
    if (this.hasChanges && !(await confirmDiscard())) return;
    this.forget();
    this.leave();
  }

  async save(): Promise<void> {
    const { profile } = this;
    if (!profile) return;
    if (profile.nickname.length < MIN_NICKNAME_LENGTH) return showToast(t('nicknameTooShort'));
    if (!(await this.mayEdit())) return;
    await this.action.run(async () => {
      if (!(await this.uploadPictures())) return;
      const { mutationQueue, userId, saved } = this;
      const changes = { ...mutationQueue.pendingValue('profile', userId), ...this.edited };
      const before = Object.keys(changes).map((field) => [field, saved![field as keyof ProfileChanges]]);
      if (!(await mutationQueue.mutate('profile', userId, changes, Object.fromEntries(before)))) return;
      void submitLateFace(this.services, this.face);
      await this.showSaved(this.profile!);
      this.forget();
      this.leave();
    });
  }

  private forget(): void {
    this.changes = {};
  }

  private async restore(): Promise<void> {
    const cached = await cachedReply(() => User.getInfo());
    runInAction(() => {
      if (cached && !this.saved) this.show(cached, FROM_CACHE);
    });
  }

  private show(profile: GetInfoReply, requestedAt: number): void {
    const saved = this.mutationQueue.reconcile('profile', this.userId, {}, requestedAt);
    this.saved = create(GetInfoReplySchema, { ...profile, ...saved });
    this.album.merge(profile.privateAlbum, requestedAt);
  }

  /** What has arrived once needn't be sent again when something else fails. */
  private async uploadPictures(): Promise<boolean> {
    const { avatar, backgroundImage } = this.profile!;
    try {
      if (isLocalPath(avatar)) {
        const file = await this.services.openMedia(avatar);
        const address = await uploadImage(file, 'profile');
        this.change({ avatar: address, isFace: await this.face?.waitForFace() });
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

  /** The user sees himself as he is now, before the back end says it. */
  private async showSaved(saved: GetInfoReply): Promise<void> {
    const { nickname, avatar, backgroundImage, intro, mbti } = saved;
    const { currentUser, store } = this.services;
    const face = await signUrlIfNeeded(webAddressOf(avatar)).catch(() => undefined);
    runInAction(() => {
      currentUser.profile.nickname = nickname;
      if (face) currentUser.profile.avatar = face;
    });
    peopleOf(this.services).patch({ userId: this.userId, nickname, backgroundImage, intro });
    if (mbti !== Mbti.UNKNOWN) await store.setInt('my_mbti', mbti);
  }
}
