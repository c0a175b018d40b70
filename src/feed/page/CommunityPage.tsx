/*
 * Renders the page with the hot and follow feeds: a bar with tab labels and buttons on top, and
 * the two feeds as swipeable panels below. The controller's `currentTab` alone decides which tab
 * is selected. Taps on a label and swipes both call `selectTab`, and MobX then renders the
 * observers that have read the changed value.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useRef } from 'react';
import { navigator } from '@/app/navigation/Navigator';
import { usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { useStatusBarTone } from '@/ui_kit/layout/statusBarTone';
import { RefreshListView } from '@/ui_kit/lists/RefreshListView';
import { SwipeTabs } from '@/ui_kit/panels/SwipeTabs';
import { EmptyPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import { CommunityController, FOLLOW, HOT } from './CommunityController';
import styles from './CommunityPage.module.css';
import { FeedLayoutButton, FeedView, PublishButton } from './FeedView';
import { PostRows, PostRowsSkeleton } from './PostRows';

export default observer(function CommunityPage() {
  const community = usePageController((services) => new CommunityController(services));
  useStatusBarTone('theme');
  // The empty dependency list ties this to mounting instead of every render, and the idle callback
  // keeps the preload from competing with the first rendering of the feed.
  useEffect(() => {
    // A tap on a post with photos opens this page, so load its code before the first tap.
    requestIdleCallback(() => navigator.pages.preload('/community_post_image'));
  }, []);
  const { currentTab, listStyle } = community;
  const isWaterfall = !listStyle;
  // `data-waterfall` is true only for the hot tab in its tile layout, because the follow feed is
  // always a list of cards. The panels in `SwipeTabs` must stay in the order of the tab indexes,
  // `HOT` (0) before `FOLLOW` (1).
  return (
    <div
      className={styles.page}
      data-waterfall={currentTab === HOT && isWaterfall}
      data-testid="community_main"
    >
      <header className={styles.bar}>
        <div className={styles.tabs} role="tablist">
          <TabLabel community={community} tab={HOT} />
          <TabLabel community={community} tab={FOLLOW} />
        </div>
        {currentTab === HOT && (
          <FeedLayoutButton isWaterfall={isWaterfall} onClick={() => community.toggleListStyle()} />
        )}
        <PublishButton />
      </header>
      <SwipeTabs selected={currentTab} onSelect={(tab) => community.selectTab(tab)}>
        <FeedView feed={community.hot} isWaterfall={isWaterfall} testId="public" />
        <FollowFeedTab community={community} />
      </SwipeTabs>
    </div>
  );
});

interface TabProps {
  community: CommunityController;
}

/**
 * A tap on the tab that is already selected also calls `selectTab`, but the controller doesn't
 * load the first page a second time.
 */
const TabLabel = observer(function TabLabel({ community, tab }: TabProps & { tab: number }) {
  return (
    <Pressable
      className={styles.tab}
      press="none"
      role="tab"
      aria-selected={community.currentTab === tab}
      onClick={() => community.selectTab(tab)}
    >
      {t(tab === HOT ? 'hotPosts' : 'follow')}
    </Pressable>
  );
});

const FollowFeedTab = observer(function FollowFeedTab({ community }: TabProps) {
  const { follow } = community;
  // The list view attaches this ref to its element and the rows receive the same ref, so both work
  // with one scrolling element.
  const scroller = useRef<HTMLDivElement>(null);
  return (
    <RefreshListView
      ref={scroller}
      list={follow}
      skeleton={<PostRowsSkeleton />}
      placeholder={<EmptyPlaceholder text={t('noFollowedPosts')} />}
      testId="follow"
    >
      <PostRows list={follow} scroller={scroller} />
    </RefreshListView>
  );
});
