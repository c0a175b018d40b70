/*
 * Draws the pictures held by an `Evidence` object and passes taps on to it, keeping no state of
 * its own.
 */
import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import type { Evidence } from './Evidence';
import styles from './EvidenceStrip.module.css';

/** The screenshots of a report, and a tile that adds more. */
export const EvidenceStrip = observer(function EvidenceStrip({ evidence }: { evidence: Evidence }) {
  // Rendering reads `pictures` and `canAddMore`, so the strip is redrawn when a picture is added
  // or removed. The tile for adding disappears at the limit and returns after a removal.
  // `evidence.add` can be passed without a wrapper because `Evidence` binds its methods.
  return (
    <div className={styles.strip}>
      {evidence.pictures.map((picture) => (
        <div key={picture.path} className={styles.tile}>
          <AppImage source="file" path={picture.thumbnail} className={styles.picture} alt={t('image')} />
          <Pressable className={styles.remove} label={t('deleteIt')} onClick={() => evidence.remove(picture)}>
            <AppImage source="asset" path="assets/images/icon_clear_18.svg" width={18} />
          </Pressable>
        </div>
      ))}
      {evidence.canAddMore && (
        <Pressable
          className={`${styles.tile} ${styles.add}`}
          label={t('uploadImages')}
          onClick={evidence.add}
        >
          <Icon name="assets/images/report_image_add_20.svg" width={20} />
        </Pressable>
      )}
    </div>
  );
});
