import { observer } from 'mobx-react-lite';
import { useEffect, useLayoutEffect, useRef } from 'react';
import { navigator } from '@/app/navigation/Navigator';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import { useStatusBar } from '@/ui_kit/layout/statusBarTone';
import { RefreshListView } from '@/ui_kit/lists/RefreshListView';
import { SwipeTabs } from '@/ui_kit/panels/SwipeTabs';
import { EmptyPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import { PostListSkeleton } from '@/ui_kit/placeholders/PostListSkeleton';
import { WaterfallSkeleton } from '@/ui_kit/placeholders/WaterfallSkeleton';
import { Waterfall } from '../waterfall/Waterfall';
import { CommunityController, FOLLOW, HOT } from './CommunityController';
import styles from './CommunityPage.module.css';
import { PostRows } from './PostRows';

export default observer(function CommunityPage() {
  const community = usePageController((services) => new CommunityController(services));
  useStatusBar('theme');
  useEffect(() => {
    requestIdleCallback(() => navigator.preload('/community_post_image'));
  }, []);
  const { currentTab, listStyle } = community;
  return (
    <div className={styles.page} data-ground={currentTab === HOT && !listStyle} data-testid="community_main">
      <header className={styles.bar}>
        <div className={styles.tabs} role="tablist">
          <TabLabel community={community} tab={HOT} />
          <TabLabel community={community} tab={FOLLOW} />
        </div>
        {currentTab === HOT && (
          <Pressable
            label={t(listStyle ? 'gridView' : 'listView')}
            onClick={() => community.toggleListStyle()}
          >
            <Icon name={`assets/svgs/post_mode_${listStyle ? 'fall' : 'list'}.svg`} width={44} />
          </Pressable>
        )}
        <Pressable label={t('publish')} onClick={() => openNamedRoute('/community_publish')}>
          <AppImage source="asset" path="assets/images/button_publish_44.svg" width={44} />
        </Pressable>
      </header>
      <SwipeTabs selected={currentTab} onSelect={(tab) => community.selectTab(tab)}>
        <HotFeedTab community={community} />
        <FollowFeedTab community={community} />
      </SwipeTabs>
    </div>
  );
});

interface TabProps {
  community: CommunityController;
}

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

const HotFeedTab = observer(function HotFeedTab({ community }: TabProps) {
  const { hot, listStyle } = community;
  const scroller = useRef<HTMLDivElement>(null);
  const shownStyle = useRef(listStyle);
  // The scroller stays, for rows and tiles look for it when they are first drawn; only its place is another's.
  useLayoutEffect(() => {
    if (shownStyle.current !== listStyle) scroller.current!.scrollTop = 0;
    shownStyle.current = listStyle;
  }, [listStyle]);
  return (
    <RefreshListView
      ref={scroller}
      list={hot}
      skeleton={listStyle ? <RowsSkeleton /> : <WaterfallSkeleton />}
      testId="public"
    >
      {listStyle ? (
        <PostRows list={hot} scroller={scroller} withAds />
      ) : (
        <Waterfall list={hot} scroller={scroller} />
      )}
    </RefreshListView>
  );
});

const FollowFeedTab = observer(function FollowFeedTab({ community }: TabProps) {
  const { follow } = community;
  const scroller = useRef<HTMLDivElement>(null);
  return (
    <RefreshListView
      ref={scroller}
      list={follow}
      skeleton={<RowsSkeleton />}
      placeholder={<EmptyPlaceholder text={t('noFollowedPosts')} />}
      testId="follow"
    >
      <PostRows list={follow} scroller={scroller} />
    </RefreshListView>
  );
});

const RowsSkeleton = () => <PostListSkeleton className={styles.skeleton} kind="post" count={8} />;
