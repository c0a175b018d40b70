/*
 * Shows one picture of the form, or its label as long as there is none, and passes taps to
 * `form.pictures`. The same field holds either a local path or a server address, and `isLocalPath`
 * decides how the image is loaded.
 */
import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { isLocalPath } from '@/device/files';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import styles from './PictureBox.module.css';
import type { PlaceForm } from './PlaceForm';
import type { PictureField } from './PlacePictures';

/**
 * Both pictures are 90 high, so the logo is a square and the cover is 245 by 90.
 */
const widths = { logoUrl: 90, coverUrl: 245 };

/** The logo or the cover of a place. The user can tap the picture to replace it. */
export const PictureBox = observer(function PictureBox(props: { form: PlaceForm; field: PictureField }) {
  const { form, field } = props;
  // The clear button depends on this being a local path: removing a new picture brings back the
  // published one, which itself can't be removed here.
  const path = form.place[field];
  const width = widths[field];
  const label = field === 'logoUrl' ? 'LOGO' : t('placeCover');
  return (
    <div className={styles.box}>
      <Pressable className={styles.picture} label={label} onClick={() => void form.pictures.pick(field)}>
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
        <Pressable className={styles.clear} label={t('deleteIt')} onClick={() => form.pictures.remove(field)}>
          <AppImage source="asset" path="assets/images/icon_clear_18.svg" width={18} />
        </Pressable>
      )}
    </div>
  );
});
