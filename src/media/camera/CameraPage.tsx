/*
 * Lays out the camera screen around one `CameraController`, which holds the state and does the
 * work. The live picture and the controls read that state and call the controller's methods, and
 * the observer renders again when a value it has read changes. Once a photo or video is ready, the
 * preview is added on top while the camera view stays mounted.
 */
import { observer } from 'mobx-react-lite';
import { useBackHandler, useClose, usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import type { GalleryAsset } from '@/device/gallery';
import { NavBackButton } from '@/ui_kit/buttons/NavBackButton';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { useConfirmDiscard } from '@/ui_kit/dialogs/confirmDiscard';
import { Icon } from '@/ui_kit/images/Icon';
import { Page } from '@/ui_kit/layout/Page';
import { CameraController, type CameraOptions } from './CameraController';
import styles from './CameraPage.module.css';
import { CameraView } from './CameraView';
import { CapturedMedia } from './CapturedMedia';
import { ShutterButton } from './ShutterButton';

/**
 * Text keys by flash mode. `as const` keeps them as literal types instead of plain strings.
 */
const flashNames = {
  off: 'flashOff',
  auto: 'flashAuto',
  always: 'flashAlways',
  torch: 'flashTorch',
} as const;

export default observer(function CameraPage({ options }: { options: CameraOptions }) {
  const { allowVideo = false } = options;
  // Serves as the controller's `finish`: it receives the gallery asset after the user confirms,
  // and nothing if the camera can't be opened.
  const close = useClose<GalleryAsset>();
  const camera = usePageController(
    (services, signal) => new CameraController(services, signal, allowVideo, close),
  );
  const { captured, lens, hasBothLenses, settings, shutter } = camera;
  // True only once a finished file awaits a decision, not while a video is being recorded or
  // processed.
  useConfirmDiscard(captured !== undefined);
  // With a file on screen, going back returns to the camera instead. `retake` can be passed
  // without its object because the controller binds its methods.
  useBackHandler(captured && camera.retake);
  // The button names the lens it switches to, so “back” gives the text for the front lens.
  const otherLens = t(lens === 'back' ? 'lensFront' : 'lensBack');
  const flash = t(flashNames[settings.flash]);
  return (
    <Page background="softBlack" statusBar="light" bar={false} scrolls={false} testId="camera">
      <CameraView camera={camera} />
      <header className={styles.top} data-hidden={shutter.isRecording}>
        <NavBackButton icon="close" color="#ffffff" />
        {settings.hasFlash && (
          <Pressable
            className={styles.flash}
            label={t('flashMode', { x: flash })}
            onClick={settings.nextFlash}
          >
            <Icon
              name={`assets/images/camera_flash_${settings.flash === 'off' ? 'off' : 'torch'}_44.svg`}
              width={44}
              color="#ffffff"
            />
            {settings.flash !== 'off' && <span>{flash}</span>}
          </Pressable>
        )}
      </header>
      <footer className={styles.controls}>
        {settings.isZooming && <span className={styles.zoom}>{settings.zoom.toFixed(1)}×</span>}
        <p className={styles.tip} data-hidden={shutter.isRecording || settings.isZooming}>
          {t(allowVideo ? 'tapPhotoHoldVideo' : 'tapForPhoto')}
        </p>
        <ShutterButton camera={camera} />
        {hasBothLenses && (
          <Pressable
            className={styles.switch}
            label={t('switchLens', { x: otherLens })}
            data-hidden={shutter.isRecording}
            onClick={camera.switchLens}
          >
            <Icon name="assets/images/camera_switch_44.svg" width={44} color="#ffffff" />
          </Pressable>
        )}
      </footer>
      {captured && <CapturedMedia camera={camera} file={captured} />}
    </Page>
  );
});
