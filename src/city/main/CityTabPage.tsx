/*
 * Draws the City tab from the controller's observable state: a header that names the shown region
 * and opens the region switcher, and below it the region's content or a replacement for it. The
 * components keep no state of their own. Taps call the controller, its observables change, and the
 * observers that read them render again.
 */
import { observer } from 'mobx-react-lite';
import { usePageController } from '@/app/navigation/useLayer';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { regionName } from '@/regions/regionName';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { preloadIcons } from '@/ui_kit/images/assets';
import { Icon } from '@/ui_kit/images/Icon';
import { useStatusBarTone } from '@/ui_kit/layout/statusBarTone';
import { FailedPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import { type CityTabController, cityOf } from './CityTabController';
import styles from './CityTabPage.module.css';
import { RegionSkeleton, RegionView } from './RegionView';

preloadIcons('assets/images/button_down_14.svg', 'assets/images/arrow_right_10.svg');

export default observer(function CityTabPage() {
  const city = usePageController(cityOf);
  useStatusBarTone('theme');
  const { content } = city;
  return (
    <div className={styles.page} data-testid="nearby_main">
      <header className={styles.bar}>
        <Pressable className={styles.region} press="none" onClick={() => void city.openRegionSwitcher()}>
          <h1>{content ? regionName(content.region.name) : t('selectRegion')}</h1>
          <Icon name="assets/images/button_down_14.svg" width={14} />
        </Pressable>
      </header>
      <RegionOrPlaceholder city={city} />
    </div>
  );
});

interface CityProps {
  city: CityTabController;
}

/**
 * The order of the checks matters. Content comes first, so a cached or selected region stays
 * visible while the user is being located again. `hasRequestFailed` counts only once locating has
 * ended, because it still holds the previous result until a new request finishes.
 */
const RegionOrPlaceholder = observer(function RegionOrPlaceholder({ city }: CityProps) {
  const { content, refresh } = city;
  const { isLocating, hasRequestFailed } = city.userRegion;
  // The key remounts the view when the region code changes, so scroll position and other view
  // state don't carry over to the next region.
  if (content) return <RegionView key={content.region.adminCode} content={content} />;
  if (isLocating) return <RegionSkeleton />;
  if (!hasRequestFailed) return <NoRegionView city={city} />;
  return (
    <section className={styles.none}>
      <FailedPlaceholder onRetry={() => void refresh()} />
    </section>
  );
});

const buttonSize = { width: 181, height: 42, radius: 21, labelSize: 14 };

/**
 * Shown if the app has no location permission, or if the phone can't find its position, for example indoors.
 */
const NoRegionView = observer(function NoRegionView({ city }: CityProps) {
  // Selects only the texts. Under either label the first button calls `locateUser`, which asks for
  // the permission if it is missing and then locates.
  const { isAllowed } = useServices().location;
  return (
    <section className={styles.none} data-testid="no_region">
      <Icon name="assets/images/city_location_15.svg" width={48} color="var(--faint)" />
      <h2>{t(isAllowed ? 'locationNotFound' : 'locationUnavailable')}</h2>
      {!isAllowed && <p>{t('locationUnavailableHint')}</p>}
      <AppButton {...buttonSize} onClick={() => void city.locateUser()}>
        {t(isAllowed ? 'retry' : 'regionEnableLocation')}
      </AppButton>
      <AppButton {...buttonSize} kind="secondary" onClick={() => void city.openRegionSwitcher()}>
        {t('selectRegion')}
      </AppButton>
    </section>
  );
});
