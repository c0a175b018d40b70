import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import { NavBackButton } from '@/ui_kit/buttons/NavBackButton';
import { useFileAddress } from '@/ui_kit/images/useFileAddress';
import type { CameraController } from './CameraController';
import styles from './CameraPage.module.css';

interface TakenPictureProps {
  camera: CameraController;
  picture: Blob;
}

/** The picture that was just taken: keep it, or go back and take another. */
export const TakenPicture = observer(function TakenPicture({ camera, picture }: TakenPictureProps) {
  const address = useFileAddress(picture);
  return (
    <section className={styles.taken} aria-label={t('preview')}>
      {address && <img className={styles.picture} src={address} alt="" draggable={false} />}
      <header className={styles.top}>
        <NavBackButton color="#ffffff" onClick={() => camera.retake()} />
      </header>
      <footer className={styles.answers}>
        <AppButton height={36} radius={18} labelSize={14} onClick={() => camera.confirm()}>
          {t('confirm')}
        </AppButton>
      </footer>
    </section>
  );
});
