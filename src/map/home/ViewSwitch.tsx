/*
 * Shows two tabs and marks the one that matches `home.view`. A tap only calls `home.show`; the
 * selected look follows from the changed `view`, so the tabs can't disagree with the screen.
 */
import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import type { HomeController, HomeView } from './HomeController';
import styles from './ViewSwitch.module.css';

/** Switches between the map and the nearby list. */
export const ViewSwitch = observer(function ViewSwitch({ home }: { home: HomeController }) {
  return (
    <div className={styles.switch} data-view={home.view} role="tablist">
      <ViewLabel home={home} view="map" />
      <ViewLabel home={home} view="near" />
    </div>
  );
});

/**
 * Maps each view to its text key, which differs for `near`. `as const` keeps the literal types
 * that `t` needs, and a new `HomeView` must get an entry here.
 */
const labels = { map: 'map', near: 'nearby' } as const;

const ViewLabel = observer(function ViewLabel({ home, view }: { home: HomeController; view: HomeView }) {
  return (
    <Pressable
      className={styles.label}
      press="none"
      role="tab"
      aria-selected={home.view === view}
      onClick={() => home.show(view)}
      data-testid={`home_${view}`}
    >
      {home.view === view && (
        <AppImage className={styles.light} source="asset" path="assets/images/home_tab_24.svg" width={24} />
      )}
      {t(labels[view])}
    </Pressable>
  );
});
