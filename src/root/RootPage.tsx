/*
 * Assembles the root screen around one RootController, which holds the state that this observer
 * renders. The tabs and bottom bar lie inside the sliding panel and become inert while a guide is
 * open. Guides and the splash ad are rendered after the panel, outside the inert part, so they
 * still react to taps.
 */
import { observer } from 'mobx-react-lite';
import { type ComponentType, useEffect } from 'react';
import type { Guide } from '@/app/navigation/guides';
import { useLeaveHandler, usePageController } from '@/app/navigation/useLayer';
import { CityGuide, FeedGuide, MapGuide, NearGuide } from '@/ui_kit/guides/GuideOverlay';
import { SlidingPanel } from '@/ui_kit/panels/SlidingPanel';
import { registerTopicPage } from '@/ui_kit/richtext/openTopic';
import { BottomBar } from './BottomBar';
import { preloadApp } from './preloadApp';
import { RootController } from './RootController';
import { RootDrawer } from './RootDrawer';
import styles from './RootPage.module.css';
import { SplashAdView } from './SplashAdView';
import { TabPanel } from './TabPanel';
import { rootTabs } from './tabs';

/**
 * The Record type makes a new Guide without a view a compile error.
 */
const guideViews: Record<Guide, ComponentType<{ onDismiss: () => void }>> = {
  map: MapGuide,
  near: NearGuide,
  city: CityGuide,
  feed: FeedGuide,
};

// Runs once, when this module loads. The topic page's code is imported only when the function is
// called.
registerTopicPage(() => import('@/people/topic/TopicPeople'));

export default observer(function RootPage() {
  const root = usePageController((services) => new RootController(services, rootTabs));
  // Can be passed without its object because the controller binds its methods automatically.
  useLeaveHandler(root.back);
  useEffect(() => {
    // Waits until the browser is idle, so that preloading doesn't compete with the first
    // rendering.
    requestIdleCallback(preloadApp);
  }, []);
  return (
    <div className={styles.root} data-testid="main">
      <SlidingPanel state={root.drawer} drawer={<RootDrawer state={root.drawer} />}>
        <div className={styles.tabs} inert={root.shownGuides.length > 0}>
          {/* First in the focus order, because the Tab key can't get past a tab with an endless list. */}
          <BottomBar root={root} />
          {root.tabs.map((tab) => (
            <TabPanel key={tab.name} tab={tab} isSelected={tab.name === root.shownTab} />
          ))}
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
        // JSX needs a capitalized variable to render a component chosen at run time.
        const GuideView = guideViews[guide];
        return <GuideView key={guide} onDismiss={() => root.dismissGuide(guide)} />;
      })}
      {root.showsSplashAd && <SplashAdView ad={root.splashAd} />}
    </div>
  );
});
