/*
 * Shows who visited the user's profile, below a row with this month's numbers and the switch for
 * incognito visits. The page's Visitors controller owns both the list and the statistics, which
 * load and fail independently: the list can be shown while the numbers are still missing.
 * Membership decides whether more rows can be loaded.
 */
import { observer } from 'mobx-react-lite';
import { type ReactNode, useRef } from 'react';
import { usePageController } from '@/app/navigation/useLayer';
import { useServices } from '@/app/services';
import { t, tCount } from '@/app/texts/texts';
import { VisitorRows } from '@/profile/visitors/VisitorRows';
import { useAutoRetry } from '@/ui_kit/feedback/useAutoRetry';
import { AppImage } from '@/ui_kit/images/AppImage';
import { AppSwitch } from '@/ui_kit/inputs/AppSwitch';
import { Page } from '@/ui_kit/layout/Page';
import { RefreshListView } from '@/ui_kit/lists/RefreshListView';
import { EmptyPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import { PostListSkeleton } from '@/ui_kit/placeholders/PostListSkeleton';
import { Visitors } from './Visitors';
import styles from './VisitorsPage.module.css';

/** Users without a membership see all visitors if there are no more than this many. */
const MAX_FREE_VISITS = 13;
/** If there are more visitors, users without a membership see only this many. */
const UNLOCKED_COUNT = 5;

export default observer(function VisitorsPage() {
  const visitors = usePageController((services, signal) => new Visitors(services, signal));
  const { list, statistics } = visitors;
  // Only the statistics are retried here. The list isn't covered by this call.
  useAutoRetry(statistics.hasFailed, statistics.load);
  const { currentUser } = useServices();
  // Shared by the list view, which fills it with the scrolling element, and by the rows, which
  // receive the same ref.
  const scroller = useRef<HTMLDivElement>(null);
  // Until the list has loaded, a skeleton takes the place of the rows. Loading more needs a
  // membership and a list that isn't empty.
  return (
    <Page title={t('visitors')} scrolls={false} testId="message_visit">
      <RefreshListView ref={scroller} list={list} canLoadMore={currentUser.isVip && !list.empty}>
        <Statistics visitors={visitors} />
        {list.empty && <EmptyPlaceholder text={t('noVisitors')} />}
        {list.loaded ? (
          <VisitorRows
            visits={list.items}
            maxFreeVisits={MAX_FREE_VISITS}
            unlockedCount={UNLOCKED_COUNT}
            scroller={scroller}
          />
        ) : (
          <PostListSkeleton kind="user" count={10} edge={15} />
        )}
      </RefreshListView>
    </Page>
  );
});

/**
 * A separate observer, so that a new reply or a flipped switch re-renders this row and not the
 * whole list of visitors.
 */
const Statistics = observer(function Statistics({ visitors }: { visitors: Visitors }) {
  // setIncognito can be taken off its object because the controller binds its actions. isIncognito
  // may be undefined, and is passed on to the switch like that.
  const { isIncognito, setIncognito } = visitors;
  const { reply } = visitors.statistics;
  return (
    <section className={styles.statistics}>
      <Statistic label={t('monthlyVisitors')}>
        <PeopleCount count={reply?.mthTotalCount} />
      </Statistic>
      <Statistic label={t('nearbyVisitors')}>
        <PeopleCount count={reply?.mthActiveCount} />
      </Statistic>
      <Statistic
        label={
          <>
            {t('incognitoVisit')}
            <AppImage
              source="asset"
              path="assets/images/icon_mark_vip.svg"
              width={20}
              height={13}
              alt="VIP"
            />
          </>
        }
      >
        <span className={styles.switch}>
          <AppSwitch label={t('incognitoVisit')} value={isIncognito} onChange={setIncognito} />
        </span>
      </Statistic>
    </section>
  );
});

const Statistic = ({ label, children }: { label: ReactNode; children: ReactNode }) => (
  <div className={styles.statistic}>
    <div className={styles.value}>{children}</div>
    <span className={styles.label}>{label}</span>
  </div>
);

/**
 * Compares with undefined so that a real zero is still shown as a number with its noun. Before the
 * statistics arrive, nothing is rendered. A plain truthiness check would print a bare 0 without
 * the noun.
 */
const PeopleCount = ({ count }: { count?: number }) =>
  count !== undefined && (
    <>
      <b className={styles.count}>{count}</b>
      {tCount(count, 'person', 'people')}
    </>
  );
