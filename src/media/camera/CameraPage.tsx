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
import { ShutterButton } from './ShutterButton';
import { TakenPicture } from './TakenPicture';

const flashNames = {
  off: 'flashOff',
  auto: 'flashAuto',
  always: 'flashAlways',
  torch: 'flashTorch',
} as const;

export default observer(function CameraPage({ options }: { options: CameraOptions }) {
  const { allowVideo = false } = options;
  const close = useClose<GalleryAsset>();
  const camera = usePageController(
    (services, signal) => new CameraController(services, signal, allowVideo, close),
  );
  const { taken, lens, hasBothLenses, look, shutter } = camera;
  useConfirmDiscard(taken !== undefined);
  useBackHandler(taken && camera.retake);
  const other = t(lens === 'back' ? 'lensFront' : 'lensBack');
  const flash = t(flashNames[look.flash]);
  return (
    <Page background="softBlack" statusBar="light" bar={false} scrolls={false} testId="camera">
      <CameraView camera={camera} />
      <header className={styles.top} data-away={shutter.recording}>
        <NavBackButton closes color="#ffffff" />
        {look.hasFlash && (
          <Pressable className={styles.flash} label={t('flashMode', { x: flash })} onClick={look.nextFlash}>
            <Icon
              name={`assets/images/camera_flash_${look.flash === 'off' ? 'off' : 'torch'}_44.svg`}
              width={44}
              color="#ffffff"
            />
            {look.flash !== 'off' && <span>{flash}</span>}
          </Pressable>
        )}
      </header>
      <footer className={styles.controls}>
        {look.isZooming && <span className={styles.zoom}>{look.zoom.toFixed(1)}×</span>}
        <p className={styles.tip} data-away={shutter.recording || look.isZooming}>
          {t(allowVideo ? 'tapPhotoHoldVideo' : 'tapForPhoto')}
        </p>
        <ShutterButton camera={camera} />
        {hasBothLenses && (
          <Pressable
            className={styles.switch}
            label={t('switchLens', { x: other })}
            data-away={shutter.recording}
            onClick={camera.switchLens}
          >
            <Icon name="assets/images/camera_switch_44.svg" width={44} color="#ffffff" />
          </Pressable>
        )}
      </footer>
      {taken && <TakenPicture camera={camera} taken={taken} />}
    </Page>
  );
});
