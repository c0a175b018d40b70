import { observer } from 'mobx-react-lite';
import { useClose, usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { LoadingLogo } from '@/ui_kit/feedback/LoadingLogo';
import { useHold } from '@/ui_kit/gestures/useHold';
import { AppImage } from '@/ui_kit/images/AppImage';
import { useObjectUrl } from '@/ui_kit/images/useObjectUrl';
import { useStatusBarTone } from '@/ui_kit/layout/statusBarTone';
import { SnapController, type SnapOptions } from './SnapController';
import styles from './SnapViewer.module.css';

export type SnapViewerOptions = Omit<SnapOptions, 'close'>;

/** Shows a snap, a photo that can be viewed only once. The photo is covered until the user presses it. */
export default observer(function SnapViewer({ options }: { options: SnapViewerOptions }) {
  const close = useClose();
  const snap = usePageController(
    (services, signal) => new SnapController(services, signal, { ...options, close: () => close() }),
  );
  useStatusBarTone('light');
  const url = useObjectUrl(snap.file, snap.fail);
  const canView = snap.state !== 'loading' && snap.state !== 'failed';
  // While there is no photo to view, a tap closes the page. A touch that the browser cancels isn't a tap.
  const hold = useHold({
    onStart: () => {
      if (canView) void snap.press();
    },
    onEnd: ({ type }) => {
      if (canView || type === 'pointercancel') snap.release();
      else close();
    },
  });
  return (
    <button
      type="button"
      className={styles.viewer}
      data-testid="snap_viewer"
      {...hold}
      onContextMenu={(event) => event.preventDefault()}
      // `detail` is 0 if the button was pressed with a keyboard or screen reader. Such users can't hold the
      // photo, so it stays visible until the countdown ends.
      onClick={({ detail }) => {
        if (detail !== 0) return;
        if (canView) void snap.press();
        else close();
      }}
    >
      {url && (
        <img
          className={styles.picture}
          src={url}
          alt=""
          draggable={false}
          onLoad={snap.onDecoded}
          onError={snap.fail}
        />
      )}
      <SnapOverlay snap={snap} />
    </button>
  );
});

/** Covers the photo in every state except `visible`. */
const SnapOverlay = observer(function SnapOverlay({ snap }: { snap: SnapController }) {
  switch (snap.state) {
    case 'failed':
      return <span className={styles.message}>{t('imageLoadFailed')}</span>;
    case 'loading':
    case 'requesting':
      return (
        <span className={styles.message}>
          <LoadingLogo size={30} />
        </span>
      );
    case 'covered':
      return (
        <span className={styles.cover}>
          <span className={styles.instruction}>
            <AppImage source="asset" path="assets/images/chat_fire_34.svg" width={71} />
            {t('snapHoldToView')}
          </span>
        </span>
      );
    case 'visible':
      return <span className={styles.countdown}>{t('snapExpiresIn', { x: String(snap.secondsLeft) })}</span>;
  }
});
