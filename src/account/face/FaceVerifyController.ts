import { makeAutoObservable, reaction, runInAction } from 'mobx';
import { User } from '@/api/client/user';
import { FaceAuthStatus, type FaceVerifyReply } from '@/api/schema/gen/user/v1/user_pb';
import { mediaHosts } from '@/app/addresses';
import type { PageController } from '@/app/navigation/Layer';
import { openScreen } from '@/app/navigation/openScreen';
import { SingleFlight } from '@/app/SingleFlight';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showToast } from '@/ui_kit/feedback/overlay';
import { explainPermission, requestPermission } from '@/ui_kit/permissions/ensurePermission';
import { fetchFaceModels } from './findFace';

const { FaceAuthStatus_UnVerified, FaceAuthStatus_Failed } = FaceAuthStatus;

/** Whether the user's avatar was found to show himself, and the way there. */
export class FaceVerifyController implements PageController {
  /** Nothing until the server has told. */
  status?: FaceAuthStatus;
  hasFailed = false;
  consentGiven = false;
  /** The server's word on the avatar: once there is a face, it isn't asked again. One may be found late. */
  private cachedIsFace?: boolean;
  private readonly starting = new SingleFlight(async () => {
    const mayStart = await this.action.run(() => this.mayStart());
    if (mayStart && !this.signal.aborted) await this.openVerifyCamera();
  });
  private readonly action: BlockingAction;

  constructor(
    private readonly services: Pick<Services, 'currentUser' | 'device' | 'store' | 'reportError'>,
    private readonly signal: AbortSignal,
  ) {
    this.action = new BlockingAction(services.reportError);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready() {
    // The reviewers may agree while their user looks on.
    return [reaction(() => this.services.currentUser.profile.isVerified, this.loadStatus)];
  }

  /** They may refuse as well, or his avatar may be another one, while he is elsewhere. */
  onVisible() {
    return this.services.device.lifecycle.whileSeen(() => void this.loadStatus());
  }

  setConsent(given: boolean): void {
    this.consentGiven = given;
  }

  async loadStatus(): Promise<void> {
    this.hasFailed = false;
    const reply = await User.getVerifyStatus();
    if (reply) this.show(reply);
    else runInAction(() => Object.assign(this, { hasFailed: true }));
  }

  startVerification(): Promise<void> {
    return this.starting.run();
  }

  private async mayStart(): Promise<boolean> {
    this.cachedIsFace ||= await User.getIsFace();
    if (this.status === undefined) await this.loadStatus();
    const { status, cachedIsFace } = this;
    const refuse = (reason: string) => {
      showToast(reason);
      return false;
    };
    // The user has been told of what failed: his avatar isn't to blame.
    if (status === undefined || cachedIsFace === undefined) return false;
    const isUnderReview = this.services.currentUser.profile.avatar.startsWith(mediaHosts.underReview);
    if (isUnderReview) return refuse(t('avatarReviewTryLater'));
    if (status !== FaceAuthStatus_UnVerified && status !== FaceAuthStatus_Failed) return false;
    if (!cachedIsFace) return refuse(t('avatarFaceUnclear'));
    // Who tries again has agreed before.
    if (status === FaceAuthStatus_UnVerified && !this.consentGiven) return refuse(t('agreeToTermsFirst'));
    return true;
  }

  private async openVerifyCamera(): Promise<void> {
    if (!(await explainPermission(this.services, 'cameraVideo')))
      return showToast(t('enableCameraAndStorage'));
    if (!(await requestPermission('cameraPhoto'))) return;
    const reply = await openScreen<undefined, FaceVerifyReply>(
      () => import('./FaceVerifyCameraPage'),
      undefined,
    );
    if (reply) this.show(reply);
  }

  private show({ status }: { status: FaceAuthStatus }): void {
    // What the camera's page needs arrives while this one is read.
    if (status === FaceAuthStatus_UnVerified) fetchFaceModels();
    runInAction(() => {
      this.status = status;
    });
  }
}
