/*
 * Opens a dialog with a picture, a message and two buttons, and goes on to the verification page
 * if the user accepts. The dialog hands its answer back through the layer: the value that a button
 * passes to close becomes the result that showFaceVerifyPopup awaits.
 */
import { observer } from 'mobx-react-lite';
import { navigator } from '@/app/navigation/Navigator';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { useClose } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { Pressable } from '../buttons/Pressable';
import { AppImage } from '../images/AppImage';
import dialog from './Dialog.module.css';
import styles from './showFaceVerifyPopup.module.css';

/** Explains that an action needs face verification, and offers to start it. */
export async function showFaceVerifyPopup(message: string): Promise<void> {
  // True comes from the confirm button and false from the other one. The route opens after this
  // has resolved, not from inside the dialog.
  const isAccepted = await navigator.openLayer({ kind: 'dialog', view: FaceVerifyPopup, props: { message } });
  // The caller gets no answer, because the promise resolves to nothing whether the user accepted
  // or declined. After acceptance it also waits for openNamedRoute.
  if (isAccepted) await openNamedRoute('/me_verify_face');
}

const FaceVerifyPopup = observer(function FaceVerifyPopup({ message }: { message?: string }) {
  const close = useClose<boolean>();
  return (
    <section className={styles.card} data-testid="face_verify_popup">
      <AppImage
        className={styles.picture}
        source="asset"
        path="assets/source/verify_pop_top.svg"
        width={107}
        height={86}
        fit="cover"
      />
      <h2 className={styles.title}>{t('faceVerifyRequired')}</h2>
      <p className={styles.message}>{message}</p>
      <footer className={dialog.buttons}>
        <Pressable press="row" className={dialog.cancel} onClick={() => close(false)}>
          {t('later')}
        </Pressable>
        <Pressable press="row" className={dialog.confirm} onClick={() => close(true)}>
          {t('faceVerifyNow')}
        </Pressable>
      </footer>
    </section>
  );
});
