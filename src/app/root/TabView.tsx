import { type ComponentType, useEffect, useState } from 'react';
import { Page } from '@/ui_kit/layout/Page';
import { FailedPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import type { RootTab, RootTabProps } from './RootTab';

const loaded = new Map<RootTab, ComponentType<RootTabProps>>();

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
    if (loaded.has(tab)) return;
    loadTabView(tab)
      .catch((error) => {
        window.reportError(error);
        return MissingView;
      })
      .then((view) => setView(() => view));
  }, [tab]);
  return View && <View tab={tab} />;
}

/** A browser never asks again for code that once failed to come; only the app's next start does. */
const MissingView = () => (
  <Page onBack={false}>
    <FailedPlaceholder onRetry={() => location.reload()} />
  </Page>
);
