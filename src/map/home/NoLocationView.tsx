/*
 * Fills the home screen while the map can't be shown for lack of a location permission. Both
 * exported views are built on `Radar`, which draws the user's own avatar in the middle of a radar
 * image. The view for the running check adds nothing to it, while the other one adds a title, a
 * hint and a button. What happens after a tap on that button is up to the parent, through
 * `onNext`.
 */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { GradientActionButton } from '@/ui_kit/buttons/GradientActionButton';
import { AppImage } from '@/ui_kit/images/AppImage';
import { UserAvatar } from '@/ui_kit/images/UserAvatar';
import styles from './NoLocationView.module.css';

/** Shown while the location permission is being checked. */
export const PermissionCheckView = () => <Radar testId="map_loading" />;

/** Asks for the location permission, which the map and the nearby list need. */
export const NoLocationView = observer(function NoLocationView({ onNext }: { onNext: () => void }) {
  return (
    <Radar testId="no_location">
      <h1 className={styles.title}>{t('mapEnableLocation')}</h1>
      <p className={styles.hint}>{t('mapEnableLocationHint')}</p>
      <div className={styles.next}>
        <GradientActionButton width={181} radius={24} onClick={onNext}>
          {t('next')}
        </GradientActionButton>
      </div>
    </Radar>
  );
});

/**
 * The test ids `map_loading` and `no_location` tell the two uses apart, as they share all of the
 * picture. `children` is placed below the radar and may be absent.
 */
const Radar = observer(function Radar({ testId, children }: { testId: string; children?: ReactNode }) {
  const { settings, currentUser } = useServices();
  // Both themes have a suffix here, as in `home_no_location_light.webp`.
  const theme = settings.isDark ? 'dark' : 'light';
  return (
    <div className={styles.view} data-testid={testId}>
      <AppImage
        className={styles.sky}
        source="asset"
        path={`assets/source/home_no_location_${theme}.webp`}
        width={375}
        height={366}
      />
      <div className={styles.radar}>
        <span className={styles.ring} />
        <AppImage
          className={styles.turning}
          source="asset"
          path="assets/images/home_no_location_center.webp"
          width={177}
        />
        <span className={styles.face}>
          <UserAvatar avatar={currentUser.profile.avatar} size={101} />
        </span>
      </div>
      {children}
    </div>
  );
});
