import { observer } from 'mobx-react-lite';
import { Activity, type ComponentType, useEffect, useLayoutEffect, useRef } from 'react';
import type { Guide } from '@/app/navigation/guides';
import { navigator } from '@/app/navigation/Navigator';
import type { RootTab } from '@/app/navigation/RootTab';
import { PartContext, useLeaveHandler, usePageController } from '@/app/navigation/useLayer';
import { useServices } from '@/app/services';
import { texts } from '@/app/texts/texts';
import { releaseChineseFont } from '@/app/theme/chineseFont';
import { prefetchScreens } from '@/media/prefetchScreens';
import { CityGuide, FeedGuide, MapGuide, NearGuide } from '@/ui_kit/guides/GuideOverlay';
import { loadIconSources, preloadPictures } from '@/ui_kit/images/assets';
import { PageBoundary } from '@/ui_kit/layers/PageBoundary';
import { SlidingPanel } from '@/ui_kit/panels/SlidingPanel';
import { registerTopicPage } from '@/ui_kit/richtext/openTopic';
import { BottomBar } from './BottomBar';
import { RootController } from './RootController';
import { RootDrawer } from './RootDrawer';
import styles from './RootPage.module.css';
import { SplashAdView } from './SplashAdView';
import { loadTabView, TabView } from './TabView';
import { rootTabs } from './tabs';

const guideViews: Record<Guide, ComponentType<{ onDismiss: () => void }>> = {
  map: MapGuide,
  near: NearGuide,
  city: CityGuide,
  feed: FeedGuide,
};

registerTopicPage(() => import('@/people/topic/TopicPeople'));

export default observer(function RootPage() {
  const root = usePageController((services) => new RootController(services, rootTabs));
  useLeaveHandler(root.back);
  useEffect(() => {
    requestIdleCallback(preloadApp);
  }, []);
  return (
    <div className={styles.root} data-testid="main">
      <SlidingPanel state={root.drawer} drawer={<RootDrawer state={root.drawer} />}>
        <div className={styles.tabs} inert={root.shownGuides.length > 0}>
          {root.tabs.map((tab) => (
            <Tab key={tab.name} tab={tab} selected={tab.name === root.shownTab} />
          ))}
          <BottomBar root={root} />
          <button
            type="button"
            className={styles.statusBar}
            onClick={() => root.scrollCurrentTabToTop()}
            tabIndex={-1}
            aria-hidden
          />
        </div>
      </SlidingPanel>
      {root.shownGuides.map((guide) => {
        const GuideView = guideViews[guide];
        return <GuideView key={guide} onDismiss={() => root.dismissGuide(guide)} />;
      })}
      {root.showsSplashAd && <SplashAdView ad={root.splashAd} />}
    </div>
  );
});

/** Loads the rest of the app, so that pages open immediately and work offline. */
async function preloadApp(): Promise<void> {
  // Avatars appear on most screens, and each opens this page.
  navigator.pages.preload('/user_user_home');
  // Placeholders replace pictures that can't be loaded, so they must be available offline.
  preloadPictures('assets/source/placehold_light.svg', 'assets/source/placehold_dark.svg');
  // The icons load before the pages, all in one request. Otherwise each page would request its own.
  await loadIconSources().catch(() => {});
  await navigator.pages.preloadAll();
  await prefetchScreens();
  texts.preload();
  await releaseChineseFont();
}

/**
 * Shows a tab's page while the tab is selected. The page is created when the tab is first selected, and keeps
 * its state while another tab is shown.
 */
function Tab({ tab, selected }: { tab: RootTab; selected: boolean }) {
  const services = useServices();
  const container = useRef<HTMLDivElement>(null);
  const wasSelected = useRef(selected);
  const isCreated = useRef(selected);
  isCreated.current ||= selected;

  useLayoutEffect(() => {
    if (selected && !wasSelected.current)
      container.current?.animate(growAnimation, { duration: 250, easing: overshoot });
    wasSelected.current = selected;
  }, [selected]);
  useEffect(() => {
    requestIdleCallback(() => {
      // Errors are ignored here: opening the tab loads the code again and reports them.
      loadTabView(tab).catch(() => {});
      tab.preload?.(services);
    });
  }, [tab, services]);

  if (!isCreated.current) return null;
  return (
    <Activity mode={selected ? 'visible' : 'hidden'}>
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
