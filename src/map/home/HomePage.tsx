/*
 * Picks what the home tab shows from the state of one controller: the teen mode view alone, or a
 * page whose content depends on the location access. Once access is granted, the map and the list
 * sit in one strip, and the view that isn't chosen is inert, so it can't be focused or clicked.
 * The list is mounted only when the controller says so.
 */
import { observer } from 'mobx-react-lite';
import { usePageController } from '@/app/navigation/useLayer';
import { useStatusBarTone } from '@/ui_kit/layout/statusBarTone';
import { NearbySettingsButton } from '../near/NearbySettings';
import { NearTab } from '../near/NearTab';
import { HomeController } from './HomeController';
import styles from './HomePage.module.css';
import { MapView } from './MapView';
import { NoLocationView, PermissionCheckView } from './NoLocationView';
import { TeenModeView } from './TeenModeView';
import { ViewSwitch } from './ViewSwitch';

/** The home tab, with the map and the list of people nearby side by side. */
export default observer(function HomePage() {
  const home = usePageController((services) => new HomeController(services));
  // Has to stay above the early return for teen mode, because React needs the same hooks in the
  // same order on each render.
  useStatusBarTone('theme');
  const { locationAccess, view, isTeenMode } = home;
  if (isTeenMode) return <TeenModeView />;
  return (
    <div className={styles.page} data-view={view} data-testid="map_main">
      {locationAccess === 'unknown' && <PermissionCheckView />}
      {locationAccess === 'refused' && <NoLocationView onNext={home.askForLocation} />}
      {locationAccess === 'granted' && (
        <div className={styles.strip}>
          <div className={styles.view} inert={view !== 'map'}>
            <MapView home={home} />
          </div>
          <div className={styles.view} inert={view !== 'near'}>
            {home.isListMounted && <NearTab home={home} />}
          </div>
        </div>
      )}
      <header className={styles.bar} data-faint={home.map.isGestureActive}>
        <ViewSwitch home={home} />
        <FilterPanelButton home={home} />
      </header>
    </div>
  );
});

/**
 * As an observer of its own, it can render again when the panel or filter changes without the
 * whole page doing so.
 */
const FilterPanelButton = observer(function FilterPanelButton({ home }: { home: HomeController }) {
  return (
    <NearbySettingsButton
      className={styles.filter}
      isOpen={home.isFilterPanelOpen}
      isFiltered={home.filter.current.isOpen}
      inert={home.view !== 'near'}
      onClick={home.toggleFilterPanel}
    />
  );
});
