/*
 * Shows the user's recent visitors and his own visit history as two swipeable tabs. One controller
 * is created for the page and passed to both tabs, so the title labels, the swipe position and the
 * lists follow the same state. Selecting a tab by label or by swipe goes through the controller's
 * `select`, which also reloads the history.
 */
import { observer } from 'mobx-react-lite';
import { useRef } from 'react';
import { usePageController } from '@/app/navigation/useLayer';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { VisitorRows } from '@/profile/visitors/VisitorRows';
import { SwitchRows } from '@/settings/switches/SwitchRows';
import { Page } from '@/ui_kit/layout/Page';
import { RefreshListView } from '@/ui_kit/lists/RefreshListView';
import { SwipeTabs } from '@/ui_kit/panels/SwipeTabs';
import { TabLabels } from '@/ui_kit/panels/TabLabels';
import { EmptyPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import { PostListSkeleton } from '@/ui_kit/placeholders/PostListSkeleton';
import { VisitedPeople } from '../footprints/VisitedPeople';
import { MeVisitorsController } from './MeVisitorsController';

/** Users without a membership see all visits if there are no more than this many. */
const MAX_FREE_VISITS = 12;
/** If there are more visits than `MAX_FREE_VISITS`, users without a membership see only this many. */
const UNLOCKED_VISITS = 6;

export default observer(function VisitorsPage() {
  const page = usePageController((services, signal) => new MeVisitorsController(services, signal));
  // `select` can be taken off the controller because `autoBind` ties it to the instance.
  const { tab, select } = page;
  // The labels and the children of `SwipeTabs` must keep the same order, as one index selects
  // both. `HISTORY_TAB` is 1, so the history has to stay second, or its reload would run for the
  // wrong tab.
  return (
    <Page
      title={<TabLabels labels={[t('recentVisitors'), t('visitHistory')]} selected={tab} onSelect={select} />}
      scrolls={false}
      testId="me_visit"
    >
      <SwipeTabs selected={tab} onSelect={select}>
        <RecentVisitorsTab page={page} />
        <VisitHistoryTab page={page} />
      </SwipeTabs>
    </Page>
  );
});

interface TabProps {
  page: MeVisitorsController;
}

/** The people who have visited the user's page. */
const RecentVisitorsTab = observer(function RecentVisitorsTab({ page }: TabProps) {
  const { visitors } = page;
  // Membership decides here only whether more pages may load. The two visit limits are passed on
  // to `VisitorRows` for everyone.
  const { isVip } = useServices().currentUser;
  const scroller = useRef<HTMLDivElement>(null);
  return (
    <RefreshListView
      ref={scroller}
      list={visitors}
      canLoadMore={isVip}
      skeleton={<PostListSkeleton kind="user" count={10} edge={15} />}
      placeholder={<EmptyPlaceholder text={t('noRecentVisitors')} />}
    >
      <VisitorRows
        visits={visitors.items}
        maxFreeVisits={MAX_FREE_VISITS}
        unlockedCount={UNLOCKED_VISITS}
        scroller={scroller}
      />
    </RefreshListView>
  );
});

/** The people whose pages the user has visited. */
const VisitHistoryTab = observer(function VisitHistoryTab({ page }: TabProps) {
  const { users: visited } = page.history;
  const scroller = useRef<HTMLDivElement>(null);
  // A missing list is not the same as an empty one: nothing is drawn until there is a list, and
  // only a list of length 0 gets the placeholder.
  if (!visited) return null;
  return (
    <RefreshListView ref={scroller}>
      {visited.length === 0 ? (
        <EmptyPlaceholder text={t('noVisitHistory')} />
      ) : (
        <>
          <SwitchRows
            rows={[
              {
                name: 'StealthMode',
                title: 'visitHistoryIncognito',
                note: 'vipPerkIncognitoVisitHint',
              },
            ]}
          />
          <VisitedPeople visited={visited} scroller={scroller} />
        </>
      )}
    </RefreshListView>
  );
});
