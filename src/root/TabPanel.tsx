import { Activity, useEffect, useLayoutEffect, useRef } from 'react';
import type { RootTab } from '@/app/navigation/RootTab';
import { PartContext } from '@/app/navigation/useLayer';
import { useServices } from '@/app/services';
import { PageBoundary } from '@/ui_kit/layers/PageBoundary';
import styles from './RootPage.module.css';
import { loadTabView, TabView } from './TabView';

/**
 * Shows a tab's page while the tab is selected. The page is created when the tab is first selected, and keeps
 * its state while another tab is shown.
 */
export function TabPanel({ tab, isSelected }: { tab: RootTab; isSelected: boolean }) {
  const services = useServices();
  const container = useRef<HTMLDivElement>(null);
  const wasSelected = useRef(isSelected);
  const isCreated = useRef(isSelected);
  isCreated.current ||= isSelected;

  useLayoutEffect(() => {
    if (isSelected && !wasSelected.current)
      container.current?.animate(growAnimation, { duration: 250, easing: overshoot });
    wasSelected.current = isSelected;
  }, [isSelected]);
  useEffect(() => {
    requestIdleCallback(() => {
      // Errors are ignored here: opening the tab loads the same code and data again, and reports them.
      Promise.all([loadTabView(tab), tab.preload?.(services)]).catch(() => {});
    });
  }, [tab, services]);

  if (!isCreated.current) return null;
  return (
    <Activity mode={isSelected ? 'visible' : 'hidden'}>
      <div
        ref={container}
        className={styles.tab}
        data-under-bar={tab.extendsUnderBar}
        data-testid={`root_tab_${tab.name}`}
      >
        <PartContext value={tab.name}>
          <PageBoundary onBack={false}>
            <TabView tab={tab} />
          </PageBoundary>
        </PartContext>
      </div>
    </Activity>
  );
}

const growAnimation = { scale: ['0.995', '1'] };
const overshoot = 'cubic-bezier(0.175, 0.885, 0.32, 1.275)';
