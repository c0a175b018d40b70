import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { isLocalPath } from '@/device/files';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import styles from './PictureBox.module.css';
import type { Picture, PlaceForm } from './PlaceForm';

const widths = { logoUrl: 90, coverUrl: 245 };

/** The logo or the cover of a place. Tapping it selects another picture. Only new pictures can be removed. */
export const PictureBox = observer(function PictureBox(props: { form: PlaceForm; picture: Picture }) {
  const { form, picture } = props;
  const path = form.place[picture];
  const width = widths[picture];
  const label = picture === 'logoUrl' ? 'LOGO' : t('placeCover');
  return (
    <div className={styles.box}>
      <Pressable className={styles.picture} label={label} onClick={() => void form.pickPicture(picture)}>
        {path ? (
          <AppImage
            source={isLocalPath(path) ? 'file' : 'network'}
            path={path}
            width={width}
            height={90}
            radius={10}
          />
        ) : (
          <q style={{ width: `calc(${width} * var(--w))` }}>{label}</q>
        )}
      </Pressable>
      {isLocalPath(path) && (
        <Pressable className={styles.clear} label={t('deleteIt')} onClick={() => form.clearPicture(picture)}>
          <AppImage source="asset" path="assets/images/icon_clear_18.svg" width={18} />
        </Pressable>
      )}
    </div>
  );
});
