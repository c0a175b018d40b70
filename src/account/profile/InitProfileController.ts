import { makeAutoObservable } from 'mobx';
import { User } from '@/api/client/user';
import { UserStatus } from '@/api/schema/gen/user/v1/user_pb';
import { formatDate } from '@/app/dates';
import type { PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import type { LocalFile } from '@/device/files';
import { pickAvatarPhoto, uploadAvatar } from '@/media/avatar';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showToast } from '@/ui_kit/feedback/overlay';
import { yearsBefore } from '@/ui_kit/inputs/dateParts';
import { enterMainScreen } from '../enterMainScreen';
import { checkAvatarFace, type FaceCheck } from '../face/checkAvatarFace';
import { fetchFaceModels } from '../face/findFace';
import { submitLateFace } from '../face/submitLateFace';
import { MIN_NICKNAME_LENGTH } from './nickname';
import { generateRandomNickname } from './randomNickname';

/** The avatar as the server expects it in a profile. */
interface UploadedAvatar {
  /** The path on the server. Empty if the user has no avatar. */
  avatar: string;
  isFace: boolean;
}

const noAvatar: UploadedAvatar = { avatar: '', isFace: false };

interface PickedAvatar extends LocalFile {
  /** The face detection takes a while, so it starts as soon as the user picks the photo. */
  faceCheck: FaceCheck;
}

/** The last sign-up step: new users enter a nickname and their birthday, and may add an avatar. */
export class InitProfileController implements PageController {
  avatar?: PickedAvatar;
  nickname = '';
  birthday?: Date;
  /**
   * The date that is selected in the birthday sheet. It stays selected if the user cancels the sheet and
   * opens it again.
   */
  pickedBirthday: Date;
  private readonly action: BlockingAction;

  constructor(
    private readonly services: Services,
    /** Aborted when the page closes, for example because the session has ended. */
    private readonly signal: AbortSignal,
  ) {
    this.action = new BlockingAction(services.reportError);
    this.pickedBirthday = yearsBefore(new Date(), 25);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get submitEnabled(): boolean {
    return this.nickname.length >= MIN_NICKNAME_LENGTH && this.birthday !== undefined;
  }

  setNickname(nickname: string): void {
    this.nickname = nickname;
  }

  randomizeNickname(): void {
    this.nickname = generateRandomNickname();
  }

  pickBirthday(date: Date): void {
    this.pickedBirthday = date;
  }

  confirmBirthday(): void {
    this.birthday = this.pickedBirthday;
  }

  async pickAvatar(): Promise<void> {
    void fetchFaceModels();
    const photo = await pickAvatarPhoto(this.services);
    if (photo) this.setAvatar(photo);
  }

  async submit({ withAvatar } = { withAvatar: true }): Promise<void> {
    const { nickname, birthday } = this;
    if (nickname.length < MIN_NICKNAME_LENGTH) return showToast(t('invalidNickname'));
    if (!birthday) return showToast(t('birthdayMissing'));
    const result = await this.action.run(async () => {
      const avatar = withAvatar ? await this.uploadPhoto() : noAvatar;
      if (!avatar) return 'avatarFailed';
      await this.completeSignUp({ nickname, birthday: formatDate(birthday, 'yyyy-MM-dd'), ...avatar });
      return 'submitted';
    });
    if (result !== 'avatarFailed' || this.signal.aborted) return;
    // The user may continue without an avatar and add one in the profile later.
    const wantsToRetry = await confirmRetry();
    // The dialog also closes when the session ends.
    if (!this.signal.aborted) await this.submit({ withAvatar: wantsToRetry });
  }

  close(): void {
    this.deletePhoto();
  }

  private async completeSignUp(profile: Parameters<typeof User.initProfile>[0]): Promise<void> {
    if (!(await User.initProfile(profile))) return;
    this.reportEvent('init_profile');
    const isComplete = await User.initComplete();
    if (isComplete === false) showToast(t('errorOccurred'));
    if (!isComplete) return;
    this.reportEvent('init_complete');
    // Makes the app skip the sign-up pages when it starts the next time.
    await this.services.store.setInt('user_status', UserStatus.NormalUser);
    await enterMainScreen(this.services);
    void submitLateFace(this.services, this.avatar?.faceCheck);
  }

  private setAvatar(photo: LocalFile): void {
    this.deletePhoto();
    this.avatar = { ...photo, faceCheck: checkAvatarFace(photo.file) };
  }

  private deletePhoto(): void {
    const { device, reportError } = this.services;
    if (this.avatar) device.files.remove(this.avatar.path).catch(reportError);
  }

  /** Resolves to undefined if the upload fails. */
  private async uploadPhoto(): Promise<UploadedAvatar | undefined> {
    const { avatar: photo, services } = this;
    if (!photo) return noAvatar;
    const avatar = await uploadAvatar(photo).catch(services.reportError);
    return avatar ? { avatar, isFace: await photo.faceCheck.waitForFace() } : undefined;
  }

  private reportEvent(event: string): void {
    const { analytics, currentUser } = this.services;
    analytics.reportAnalyticsEvent(event, { user_id: String(currentUser.userId) });
  }
}

/** Resolves to false if the user wants to continue without the avatar. */
const confirmRetry = () =>
  showConfirmDialog({
    title: t('uploadImages'),
    content: t('submitFailed'),
    cancelText: t('skip'),
    confirmText: t('retry'),
    barrierDismissible: false,
  });
