import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { useClose, usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { mediaAddress } from '@/device/mediaFile';
import { LoadingLogo } from '@/ui_kit/feedback/LoadingLogo';
import { useHold } from '@/ui_kit/gestures/useHold';
import { AppImage } from '@/ui_kit/images/AppImage';
import { useStatusBarTone } from '@/ui_kit/layout/statusBarTone';
import { SnapController } from './SnapController';
import styles from './SnapViewer.module.css';

export interface SnapViewerOptions {
  /** Where it may still lie on its sender's phone. */
  local: string;
  url: string;
  spend(): Promise<boolean>;
}

/** Fills the screen. The picture lies under a cover until a finger rests on it. */
export default observer(function SnapViewer({ options }: { options: SnapViewerOptions }) {
  const close = useClose();
  const snap = usePageController(
    (services, signal) => new SnapController(services, signal, { ...options, close: () => close() }),
  );
  useStatusBarTone('light');
  const { file, hasFailed, isAsking, isUncovered, secondsLeft } = snap;
  const [address, setAddress] = useState<string>();
  const [isDrawn, setDrawn] = useState(false);
  useEffect(() => {
    if (!file) return;
    let made: string | undefined;
    mediaAddress(file).then((media) => {
      made = media.address;
      setAddress(made);
    }, snap.fail);
    return () => {
      if (made) URL.revokeObjectURL(made);
    };
  }, [file, snap]);
  const finger = useHold({
    onStart: () => isDrawn && snap.hold(),
    onEnd: ({ type }) => (isDrawn || type === 'pointercancel' ? snap.release() : close()),
  });
  return (
    <button
      type="button"
      className={styles.viewer}
      data-testid="snap_viewer"
      {...finger}
      onContextMenu={(event) => event.preventDefault()}
      // A key, or a screen reader: neither can rest on it, so it shows for the whole time.
      onClick={({ detail }) => detail === 0 && (isDrawn ? void snap.hold() : close())}
    >
      {address && (
        <img
          className={styles.picture}
          src={address}
          alt=""
          draggable={false}
          onLoad={() => setDrawn(true)}
          onError={snap.fail}
        />
      )}
      {hasFailed ? (
        <span className={styles.message}>{t('imageLoadFailed')}</span>
      ) : !isDrawn || isAsking ? (
        <span className={styles.message}>
          <LoadingLogo size={30} />
        </span>
      ) : isUncovered ? (
        <span className={styles.left}>{t('snapExpiresIn', { x: String(secondsLeft) })}</span>
      ) : (
        <span className={styles.cover}>
          <span className={styles.sign}>
            <AppImage source="asset" path="assets/images/chat_fire_34.svg" width={71} />
            {t('snapHoldToView')}
          </span>
        </span>
      )}
    </button>
  );
});
