import { type ComponentType, useEffect, useState } from 'react';
import type { RootTab, RootTabProps } from '@/app/navigation/RootTab';
import { t } from '@/app/texts/texts';
import { restartApp } from '@/device/restartApp';
import HomePage from '@/map/home/HomePage';
import { homeTab } from '@/map/homeTab';
import { showToast } from '@/ui_kit/feedback/overlay';
import { Page } from '@/ui_kit/layout/Page';
import { FailedPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';

// The root screen appears together with its first tab.
const loaded = new Map<RootTab, ComponentType<RootTabProps>>([[homeTab, HomePage]]);

export async function loadTabView(tab: RootTab) {
  const { default: view } = await tab.load();
  loaded.set(tab, view);
  return view;
}

/**
 * A tab's page, drawn at once when its code is there. React's own `lazy` would leave the tab blank for a third of a
 * second, however soon the code comes.
 */
export function TabView({ tab }: RootTabProps) {
  const [View, setView] = useState(() => loaded.get(tab));
  useEffect(() => {
    // It may have come since it was missing, when the user comes back to it.
    const there = loaded.get(tab);
    if (there) {
      setView(() => there);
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
    <FailedPlaceholder
      waitsForTap
      onRetry={async () => (await restartApp()) || showToast(t('serviceUnavailable'))}
    />
  </Page>
);
