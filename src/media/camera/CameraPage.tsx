import { observer } from 'mobx-react-lite';
import { useBackHandler, useClose, usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import type { GalleryAsset } from '@/device/gallery';
import { NavBackButton } from '@/ui_kit/buttons/NavBackButton';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { Page } from '@/ui_kit/layout/Page';
import type { CameraOptions } from '../captureWithCamera';
import { CameraController } from './CameraController';
import styles from './CameraPage.module.css';
import { TakenPicture } from './TakenPicture';

export default observer(function CameraPage({ options: _ }: { options: CameraOptions }) {
  const close = useClose<GalleryAsset>();
  const controller = usePageController((services) => new CameraController(services, close));
  const { picture, stream, lens, hasBothLenses } = controller;
  useBackHandler(picture && (() => controller.retake()));
  const other = t(lens === 'back' ? 'lensFront' : 'lensBack');
  return (
    <Page ground="black" statusBar="light" bar={false} scrolls={false} testId="camera">
      <video
        ref={(video) => {
          if (video && video.srcObject !== (stream ?? null)) video.srcObject = stream ?? null;
        }}
        className={styles.view}
        data-mirrored={controller.isMirrored}
        aria-label={t('lensPreview', { x: t(lens === 'back' ? 'lensBack' : 'lensFront') })}
        autoPlay
        muted
        playsInline
      />
      <header className={styles.top}>
        <NavBackButton closes color="#ffffff" />
      </header>
      <footer className={styles.controls}>
        <p className={styles.tip}>{t('tapForPhoto')}</p>
        <Pressable
          className={styles.shutter}
          label={t('takePhoto')}
          disabled={!stream}
          onClick={() => controller.capture()}
        />
        {hasBothLenses && (
          <Pressable
            className={styles.switch}
            label={t('switchLens', { x: other })}
            onClick={() => controller.switchLens()}
          >
            <Icon name="assets/images/camera_switch_44.svg" width={44} color="#ffffff" />
          </Pressable>
        )}
      </footer>
      {picture && <TakenPicture camera={controller} picture={picture} />}
    </Page>
  );
});
