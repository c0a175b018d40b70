import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import styles from './mapOverlays.module.css';

/** Says whose map it is. */
export const MapAttribution = ({ className = '' }: { className?: string }) => (
  <div className={`${styles.data} ${className}`}>
    <AppImage source="asset" path="assets/source/icon_amap.svg" width={30} height={10} />
  </div>
);

/** Brings back the place with which the map began. */
export const ResetButton = (props: { className?: string; onClick: () => void }) => (
  <Pressable {...props} label={t('currentLocation')}>
    <AppImage source="asset" path="assets/images/amap_location_reset.svg" width={40} />
  </Pressable>
);
