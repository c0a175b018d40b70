import { type ComponentType, useEffect, useState } from 'react';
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
    loadTabView(tab).then(
      (view) => setView(() => view),
      (error) =>
        // Told to the boundary around the tab, which offers to try again.
        setView(() => {
          throw error;
        }),
    );
  }, [tab]);
  return View && <View tab={tab} />;
}
