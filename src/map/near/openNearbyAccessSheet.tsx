import { observer } from 'mobx-react-lite';
import { useClose } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { AppImage } from '@/ui_kit/images/AppImage';
import { AccessCards } from './AccessCards';
import styles from './openNearbyAccessSheet.module.css';

/** Explains how to see everybody nearby. Opens when the user taps a blurred person. */
export const openNearbyAccessSheet = () => void showRoundedBottomSheet(<NearbyAccessSheet />);

/** The first picture is repeated at the end, so that the animation can restart without a visible jump. */
const pictures = [
  { key: 'first', number: 1 },
  { key: 'second', number: 2 },
  { key: 'first again', number: 1 },
];

const NearbyAccessSheet = observer(function NearbyAccessSheet() {
  const close = useClose();
  return (
    <div className={styles.sheet} data-testid="nearby_vip">
      <h2 className={styles.title}>{t('nearbyPeople')}</h2>
      <p className={styles.hint}>{t('nearbyPeopleHint')}</p>
      <div className={styles.pictures}>
        <div className={styles.strip}>
          {pictures.map(({ key, number }) => (
            <AppImage
              key={key}
              source="asset"
              path={`assets/source/vip_info_near_${number}.webp`}
              width={295}
              height={407}
              fit="cover"
            />
          ))}
        </div>
      </div>
      <div className={styles.cards}>
        <AccessCards onLeave={close} />
      </div>
    </div>
  );
});
