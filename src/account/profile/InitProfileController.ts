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
import { checkAvatarFace, type FaceCheck, fetchFaceModels } from '../face/findFace';
import { tellLateFace } from '../face/tellLateFace';
import { enterMainScreen } from '../routeByUserStatus';
import { generateRandomNickname } from './randomNickname';

const MIN_NICKNAME_LENGTH = 2;
const noAvatar = { avatar: '', isFace: false };

/** What the app wants to know of a new user before it opens: a nickname, the birthday and, if they like, a face. */
export class InitProfileController implements PageController {
  avatar?: LocalFile;
  /** Looking for a face takes a while: it begins while the user still types. */
  private face?: FaceCheck = undefined;
  nickname = '';
  birthday?: Date;
  /** Where the birthday's wheels stand. They stay there when the sheet is cancelled. */
  pickedBirthday: Date;
  private readonly action: BlockingAction;

  constructor(private readonly services: Services) {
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

  rollNickname(): void {
    this.nickname = generateRandomNickname();
  }

  pickBirthday(date: Date): void {
    this.pickedBirthday = date;
  }

  confirmBirthday(): void {
    this.birthday = this.pickedBirthday;
  }

  async pickAvatar(): Promise<void> {
    fetchFaceModels();
    const photo = await pickAvatarPhoto(this.services);
    if (photo) this.setAvatar(photo);
  }

  async submit(withAvatar = true): Promise<void> {
    const { nickname } = this;
    if (nickname.length < MIN_NICKNAME_LENGTH) return showToast(t('invalidNickname'));
    if (!this.birthday) return showToast(t('birthdayMissing'));
    const birthday = formatDate(this.birthday, 'yyyy-MM-dd');
    let avatarFailed = false;
    await this.action.run(async () => {
      const avatar = withAvatar ? await this.sendAvatar() : noAvatar;
      avatarFailed = !avatar;
      if (!avatar || !(await User.initProfile({ nickname, birthday, ...avatar }))) return;
      this.report('init_profile');
      const isComplete = await User.initComplete();
      if (isComplete === false) showToast(t('errorOccurred'));
      if (!isComplete) return;
      this.report('init_complete');
      // From now on a start leads straight into the app.
      await this.services.store.setInt('user_status', UserStatus.NormalUser);
      await enterMainScreen(this.services);
      void tellLateFace(this.services, this.face);
    });
    // A photo that can't be sent keeps nobody out: it can be chosen again in the profile.
    if (avatarFailed) await this.submit(await wantsToRetry());
  }

  close(): void {
    this.dropAvatar();
  }

  private setAvatar(photo: LocalFile): void {
    this.dropAvatar();
    this.avatar = photo;
    this.face = checkAvatarFace(photo.file);
  }

  private dropAvatar(): void {
    const { device, reportError } = this.services;
    if (this.avatar) device.files.remove(this.avatar.path).catch(reportError);
  }

  /** Nothing when the photo couldn't be uploaded. */
  private async sendAvatar(): Promise<typeof noAvatar | undefined> {
    const { avatar: photo, services } = this;
    if (!photo) return noAvatar;
    const avatar = await uploadAvatar(photo).catch(services.reportError);
    return avatar ? { avatar, isFace: await this.face!.inTime() } : undefined;
  }

  private report(event: string): void {
    const { analytics, currentUser } = this.services;
    analytics.reportAnalyticsEvent(event, { user_id: String(currentUser.userId) });
  }
}

/** Whether to try the photo again, or to go on without it. */
const wantsToRetry = () =>
  showConfirmDialog({
    title: t('uploadImages'),
    content: t('submitFailed'),
    cancelText: t('skip'),
    confirmText: t('retry'),
    barrierDismissible: false,
  });
