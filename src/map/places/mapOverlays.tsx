import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import styles from './mapOverlays.module.css';

/** The logo of the map's provider. */
export const MapAttribution = ({ className = '' }: { className?: string }) => (
  <div className={`${styles.attribution} ${className}`}>
    <AppImage source="asset" path="assets/source/icon_amap.svg" width={30} height={10} />
  </div>
);

/** Returns the map to the position where it started. */
export const ResetButton = (props: { className?: string; onClick: () => void }) => (
  <Pressable {...props} label={t('currentLocation')}>
    <AppImage source="asset" path="assets/images/amap_location_reset.svg" width={40} />
  </Pressable>
);
