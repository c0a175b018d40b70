import { observer } from 'mobx-react-lite';
import { usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { useStatusBar } from '@/ui_kit/layout/statusBarTone';
import { NearTab } from '../near/NearTab';
import { HomeController } from './HomeController';
import styles from './HomePage.module.css';
import { MapView } from './MapView';
import { FindingView, NoLocationView } from './NoLocationView';
import { TeenModeView } from './TeenModeView';
import { ViewSwitch } from './ViewSwitch';

/** The first tab. Its map fills the screen; the list of people nearby lies beside it. */
export default observer(function HomePage() {
  const home = usePageController((services) => new HomeController(services));
  useStatusBar('theme');
  const { access, view, isTeenMode } = home;
  if (isTeenMode) return <TeenModeView />;
  return (
    <div className={styles.page} data-view={view} data-testid="map_main">
      {access === 'unknown' && <FindingView />}
      {access === 'refused' && <NoLocationView onNext={() => void home.allowLocation()} />}
      {access === 'granted' && (
        <div className={styles.strip}>
          <div className={styles.view} inert={view !== 'map'}>
            <MapView home={home} />
          </div>
          <div className={styles.view} inert={view !== 'near'}>
            {home.hasNear && <NearTab home={home} />}
          </div>
        </div>
      )}
      <header className={styles.bar} data-faint={home.map.isHeld}>
        <ViewSwitch home={home} />
        <FilterPanelButton home={home} />
      </header>
    </div>
  );
});

const FilterPanelButton = observer(function FilterPanelButton({ home }: { home: HomeController }) {
  const { isOpen } = home.filter.current;
  return (
    <Pressable
      className={styles.filter}
      label={t('filters')}
      aria-expanded={home.isFilterPanelOpen}
      inert={home.view !== 'near'}
      onClick={() => home.toggleFilterPanel()}
      data-testid="near_filter"
    >
      <Icon
        name={`assets/svgs/button_${isOpen ? 'filter' : 'pure'}_func_44.svg`}
        width={44}
        color={isOpen ? 'var(--primary)' : 'var(--text)'}
      />
    </Pressable>
  );
});
