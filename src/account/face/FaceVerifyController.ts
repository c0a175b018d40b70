import { makeAutoObservable, reaction, runInAction } from 'mobx';
import { User } from '@/api/client/user';
import { FaceAuthStatus, type FaceVerifyReply } from '@/api/schema/gen/user/v1/user_pb';
import { isUnderReview } from '@/app/addresses';
import type { PageController } from '@/app/navigation/Layer';
import { openScreen } from '@/app/navigation/openScreen';
import { SingleFlight } from '@/app/SingleFlight';
import type { Services } from '@/app/services';
import { type TextKey, t } from '@/app/texts/texts';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showToast } from '@/ui_kit/feedback/overlay';
import { explainPermission, requestPermission } from '@/ui_kit/permissions/ensurePermission';
import { fetchFaceModels } from './findFace';

const { FaceAuthStatus_UnVerified, FaceAuthStatus_Failed } = FaceAuthStatus;

/** Shows whether the user's face is verified, and starts the verification. */
export class FaceVerifyController implements PageController {
  /** Undefined until the server has answered. */
  status?: FaceAuthStatus;
  hasFailed = false;
  consentGiven = false;
  /**
   * Whether the server knows that the avatar shows a face. If not, each attempt asks the server again,
   * because the phone may report a face later.
   */
  private cachedIsFace?: boolean;
  private readonly starting = new SingleFlight(async () => {
    const canStart = await this.action.run(() => this.checkRequirements());
    if (canStart && !this.signal.aborted) await this.openVerifyCamera();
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
    // Updates the status if a reviewer approves the verification while this page is open.
    return [reaction(() => this.services.currentUser.profile.isVerified, this.loadStatus)];
  }

  /**
   * Reloads the status. While the page was hidden, a reviewer may have changed the status, or the user may
   * have changed their avatar.
   */
  onVisible() {
    return this.services.device.lifecycle.whileVisible(() => void this.loadStatus());
  }

  setConsent(given: boolean): void {
    this.consentGiven = given;
  }

  async loadStatus(): Promise<void> {
    this.hasFailed = false;
    const reply = await User.getVerifyStatus();
    if (reply) this.setStatus(reply.status);
    runInAction(() => {
      this.hasFailed = !reply;
    });
  }

  startVerification(): Promise<void> {
    return this.starting.run();
  }

  /** Returns whether the verification can start. If it can't, the user has seen the reason. */
  private async checkRequirements(): Promise<boolean> {
    this.cachedIsFace ||= await User.getIsFace();
    if (this.status === undefined) await this.loadStatus();
    const { status, cachedIsFace } = this;
    // If a request has failed, the user has already seen an error.
    if (status === undefined || cachedIsFace === undefined) return false;
    if (isUnderReview(this.services.currentUser.profile.avatar)) return refuse('avatarReviewTryLater');
    // Already verified or under review. The page shows this instead of the start button.
    if (status !== FaceAuthStatus_UnVerified && status !== FaceAuthStatus_Failed) return false;
    if (!cachedIsFace) return refuse('avatarFaceUnclear');
    // Users whose verification has failed have already agreed to the terms.
    if (status === FaceAuthStatus_UnVerified && !this.consentGiven) return refuse('agreeToTermsFirst');
    return true;
  }

  /** The explanation also covers the video, but only the camera is needed, because no sound is recorded. */
  private async openVerifyCamera(): Promise<void> {
    if (!(await explainPermission(this.services, 'cameraVideo')))
      return showToast(t('enableCameraAndStorage'));
    if (!(await requestPermission('cameraPhoto'))) return;
    const reply = await openScreen<undefined, FaceVerifyReply>(
      () => import('./FaceVerifyCameraPage'),
      undefined,
    );
    if (reply) this.setStatus(reply.status);
  }

  private setStatus(status: FaceAuthStatus): void {
    // Load the face detection models for the camera page while the user reads this page.
    if (status === FaceAuthStatus_UnVerified) void fetchFaceModels();
    runInAction(() => {
      this.status = status;
    });
  }
}

function refuse(reason: TextKey): false {
  showToast(t(reason));
  return false;
}
