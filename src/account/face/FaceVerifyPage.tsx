/*
 * Shows how far the user's face verification has come, and offers to start or repeat it unless it
 * is pending or done. The controller loads the status, and this one value selects the title, the
 * explanation, the tips and the buttons. Until it is known, the page stays empty, or shows a
 * placeholder with a retry if loading has failed. The start button hands over to the controller,
 * which checks the requirements, opens the camera page and stores the status from its reply, so
 * that this page changes by itself.
 */
import { observer } from 'mobx-react-lite';
import { FaceAuthStatus } from '@/api/schema/gen/user/v1/user_pb';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { useClose, usePageController } from '@/app/navigation/useLayer';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import { AppImage } from '@/ui_kit/images/AppImage';
import { UserAvatar } from '@/ui_kit/images/UserAvatar';
import { AppCheckbox } from '@/ui_kit/inputs/AppCheckbox';
import { Page } from '@/ui_kit/layout/Page';
import { FailedPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import { TermsLink } from '@/ui_kit/website/TermsLink';
import { FaceTips } from './FaceTips';
import { FaceVerifyController } from './FaceVerifyController';
import styles from './FaceVerifyPage.module.css';

const {
  FaceAuthStatus_UnVerified: UNVERIFIED,
  FaceAuthStatus_Pending: PENDING,
  FaceAuthStatus_Success: SUCCESS,
  FaceAuthStatus_Failed: FAILED,
} = FaceAuthStatus;

export default observer(function FaceVerifyPage() {
  const verification = usePageController((services, signal) => new FaceVerifyController(services, signal));
  // `loadStatus` works without its object because the controller binds its methods. If a later
  // reload fails, the last status is kept, so the content stays and no placeholder appears.
  const { status, hasFailed, loadStatus } = verification;
  const needsTips = status === UNVERIFIED || status === FAILED;
  return (
    <Page testId="verify_face">
      {status === undefined && hasFailed && <FailedPlaceholder onRetry={loadStatus} />}
      {status !== undefined && (
        <div className={styles.content}>
          <h1 className={styles.title}>{t(status === FAILED ? 'faceVerifyFailed' : 'faceVerification')}</h1>
          <p className={styles.explanation}>{explanationOf(status)}</p>
          <Picture isVerified={status === SUCCESS} />
          <h2 className={styles.heading}>{t(needsTips ? 'faceTips' : 'facePerks')}</h2>
          <FaceTips show={needsTips ? 'tips' : 'perks'} />
          {status === PENDING && <p className={styles.state}>{t('faceVerifyPending')}</p>}
          {status === SUCCESS && <p className={styles.state}>{t('faceVerifyDone')}</p>}
          {status !== PENDING && status !== SUCCESS && (
            <VerificationOffer verification={verification} isRetry={status !== UNVERIFIED} />
          )}
        </div>
      )}
    </Page>
  );
});

/**
 * After a failure, the hint replaces the benefit. Unverified users get both the benefit and, on a
 * new line, the hint about the avatar.
 */
function explanationOf(status: FaceAuthStatus): string {
  if (status === FAILED) return t('faceVerifyFailedHint');
  const benefit = t('faceVerifyBenefit');
  return status === UNVERIFIED ? `${benefit}\n${t('faceVerifyAvatarHint')}` : benefit;
}

const Picture = observer(function Picture({ isVerified }: { isVerified: boolean }) {
  // The avatar comes from the profile, but the seal follows the loaded status, so that it agrees
  // with the texts around it.
  const { avatar, userId } = useServices().currentUser.profile;
  return (
    <div className={styles.picture} data-verified={isVerified}>
      <UserAvatar avatar={avatar} userId={userId} size={294} />
      <AppImage
        className={styles.seal}
        source="asset"
        path={`assets/images/${isVerified ? 'verify_icon' : 'icon_verify_no'}.svg`}
        width={50}
        height={50}
      />
    </div>
  );
});

interface VerificationOfferProps {
  verification: FaceVerifyController;
  /**
   * True after a failed verification. It hides the checkbox, because the controller requires
   * consent only while the status is unverified.
   */
  isRetry: boolean;
}

const VerificationOffer = observer(function VerificationOffer(props: VerificationOfferProps) {
  // The start button stays enabled without consent. The controller then refuses the tap and shows
  // a toast with the reason.
  const { verification, isRetry } = props;
  const close = useClose();
  const changePhoto = () => {
    // Closes this page first, so that the profile editor takes its place instead of opening on top
    // of it.
    close();
    void openNamedRoute('/me_edit_profile');
  };
  // Shared, so that both buttons look alike. The radius is half the height (44 / 2 = 22), which
  // makes the ends fully round.
  const size = { width: 295, height: 44, radius: 22, labelSize: 14 };
  return (
    <div className={styles.actions}>
      <AppButton {...size} onClick={verification.startVerification}>
        {t(isRetry ? 'faceVerifyRetry' : 'faceVerifyStart')}
      </AppButton>
      <AppButton {...size} kind="secondary" onClick={changePhoto}>
        {t('changeAvatar')}
      </AppButton>
      {!isRetry && (
        <AppCheckbox checked={verification.consentGiven} onChange={verification.setConsent} size={13} top={1}>
          <span className={styles.consent}>
            {t('faceTermsConsent')}
            <TermsLink page="faceVerification" text="faceTermsLink" />
          </span>
        </AppCheckbox>
      )}
    </div>
  );
});
