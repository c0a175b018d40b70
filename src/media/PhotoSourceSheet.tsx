/*
 * Offers the camera or the album as the source of a photo, and answers by closing the sheet with
 * the choice.
 */
import { observer } from 'mobx-react-lite';
import { useClose } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import styles from './PhotoSourceSheet.module.css';

export type PhotoSource = 'camera' | 'album';

export const PhotoSourceSheet = observer(function PhotoSourceSheet() {
  // The type covers the two real choices. Cancelling closes without a value, so whoever opens the
  // sheet must expect no answer too.
  const close = useClose<PhotoSource>();
  return (
    <div data-testid="photo_source">
      <Pressable press="row" className={styles.row} onClick={() => close('camera')}>
        {t('takePhoto')}
      </Pressable>
      <Pressable press="row" className={styles.row} onClick={() => close('album')}>
        {t('chooseFromAlbum')}
      </Pressable>
      <Pressable press="row" className={styles.cancel} onClick={() => close()}>
        {t('cancel')}
      </Pressable>
    </div>
  );
});
