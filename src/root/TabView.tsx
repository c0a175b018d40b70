import { type ComponentType, useEffect, useState } from 'react';
import type { RootTab, RootTabProps } from '@/app/navigation/RootTab';
import { t } from '@/app/texts/texts';
import { restartApp } from '@/device/restartApp';
import HomePage from '@/map/home/HomePage';
import { homeTab } from '@/map/homeTab';
import { showToast } from '@/ui_kit/feedback/overlay';
import { Page } from '@/ui_kit/layout/Page';
import { FailedPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';

// The home tab is shown first, so its code loads together with the root screen.
const loadedViews = new Map<RootTab, ComponentType<RootTabProps>>([[homeTab, HomePage]]);

export async function loadTabView(tab: RootTab) {
  const { default: view } = await tab.load();
  loadedViews.set(tab, view);
  return view;
}

/**
 * Loads a tab's page and renders it. If the page's code has already loaded, the page appears immediately;
 * with React's `lazy`, the tab would first stay blank for a third of a second.
 */
export function TabView({ tab }: RootTabProps) {
  const [View, setView] = useState(() => loadedViews.get(tab));
  useEffect(() => {
    // React also runs this effect when the user returns to the tab. If the page's code failed to load before,
    // it may have loaded since.
    const loadedView = loadedViews.get(tab);
    if (loadedView) {
      setView(() => loadedView);
      return;
    }
    loadTabView(tab)
      .catch((error) => {
        window.reportError(error);
        return MissingView;
      })
      .then((view) => setView(() => view));
  }, [tab]);
  return View && <View tab={tab} />;
}

const MissingView = () => (
  <Page onBack={false}>
    <FailedPlaceholder waitsForTap onRetry={retry} />
  </Page>
);

async function retry(): Promise<void> {
  const isRestarting = await restartApp();
  if (!isRestarting) showToast(t('serviceUnavailable'));
}
