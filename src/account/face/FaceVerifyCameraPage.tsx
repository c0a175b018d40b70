/*
 * Shows the front camera in a lens with a progress ring around it while the controller scans the
 * face. The controller owns the stream, the countdown and the recording; the components here only
 * read its observable fields and render again when these change. The result takes the other way:
 * the controller gets `close` and calls it with the server's reply, or without one if the user
 * gives up.
 */
import { observer } from 'mobx-react-lite';
import type { FaceVerifyReply } from '@/api/schema/gen/user/v1/user_pb';
import { useClose, usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { LoadingLogo } from '@/ui_kit/feedback/LoadingLogo';
import { Page } from '@/ui_kit/layout/Page';
import { FaceTips } from './FaceTips';
import { FaceVerifyCameraController } from './FaceVerifyCameraController';
import styles from './FaceVerifyCameraPage.module.css';

export default observer(function FaceVerifyCameraPage() {
  const close = useClose<FaceVerifyReply>();
  const check = usePageController(
    (services, signal) => new FaceVerifyCameraController(services, signal, close),
  );
  // `countdown` selects the overlay: undefined shows the loading logo, 3 to 1 show the number, and
  // 0 removes it, because the user is nodding by then.
  const { countdown, photo, stream } = check;
  const isReady = stream !== undefined && photo === undefined;
  return (
    <Page testId="camera_verify">
      <h1 className={styles.prompt}>{t(countdown === 0 ? 'faceNodSlowly' : 'faceKeepInFrame')}</h1>
      <div className={styles.lens}>
        <video
          ref={(video) => {
            // React calls this inline ref again after each render. Assigning the same stream again
            // would make the video reload, so it is compared first. An empty `srcObject` is null,
            // never undefined, hence the `?? null`.
            if (video && video.srcObject !== (stream ?? null)) video.srcObject = stream ?? null;
          }}
          className={styles.view}
          data-ready={isReady}
          autoPlay
          muted
          playsInline
        />
        <Ring check={check} />
        {countdown !== 0 && (
          <strong className={styles.countdown} aria-live="assertive">
            {countdown ?? <LoadingLogo size={50} />}
          </strong>
        )}
      </div>
      <FaceTips show="tips" />
    </Page>
  );
});

const Ring = observer(function Ring({ check }: { check: FaceVerifyCameraController }) {
  // Read here and not in the page, so that the ten ticks per second render only the ring again.
  // With a `pathLength` of 1, the dash length equals the progress: 0.5 draws half the circle.
  const { progress } = check;
  return (
    <svg className={styles.ring} viewBox="0 0 299 299" role="progressbar" aria-valuenow={progress}>
      <title>{t('faceNodSlowly')}</title>
      <circle cx="149.5" cy="149.5" r="147" />
      {progress > 0 && (
        <circle
          className={styles.passed}
          cx="149.5"
          cy="149.5"
          r="147"
          pathLength="1"
          strokeDasharray={`${progress} 1`}
        />
      )}
    </svg>
  );
});
