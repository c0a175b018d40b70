/*
 * Loads the history of Sparks page by page and shows it in a virtual list. The controller owns a
 * PagedList, which turns each reply into rows and a cursor for the next request, and ready()
 * starts it. The page gives the list to RefreshListView and its items to VirtualList.
 */
import { observer } from 'mobx-react-lite';
import { useRef } from 'react';
import { Search } from '@/api/client/search';
import type { PageController } from '@/app/navigation/Layer';
import { usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { Page } from '@/ui_kit/layout/Page';
import { PagedList } from '@/ui_kit/lists/PagedList';
import { pagedListOptions } from '@/ui_kit/lists/pagedListOptions';
import { RefreshListView } from '@/ui_kit/lists/RefreshListView';
import { VirtualList } from '@/ui_kit/lists/VirtualList';
import { EmptyPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import { SkeletonBox } from '@/ui_kit/placeholders/SkeletonBox';
import styles from './CoinHistoryPage.module.css';

/** Lists all changes to the user's balance of Sparks, the app's currency. */
class CoinHistoryController implements PageController {
  /**
   * The first request has no cursor yet, so the default sends 0. A reply with cursor 0 becomes
   * undefined through ||, because passing 0 on would ask for the first page again. Any other
   * number, such as 40, goes into the next request unchanged.
   */
  readonly changes = new PagedList(
    pagedListOptions(
      (cursor: number = 0) => Search.queryCoinFlowList(cursor),
      ({ list, cursor }) => ({ items: list, nextCursor: cursor || undefined }),
    ),
  );

  ready(): void {
    void this.changes.start();
  }
}

export default observer(function CoinHistoryPage() {
  const { changes } = usePageController(() => new CoinHistoryController());
  // Shared by both list components: RefreshListView receives it as its ref, and VirtualList gets
  // the same element as its scroller. The page itself has scrolls={false}, so it does not compete
  // with them.
  const scroller = useRef<HTMLDivElement>(null);
  // The field balance is renamed to amount because the row labels a different field,
  // currentBalance, as the balance.
  return (
    <Page title={t('sparkHistory')} scrolls={false} testId="coin_history">
      <RefreshListView
        ref={scroller}
        list={changes}
        isFocusable
        className={styles.list}
        skeleton={<ChangesSkeleton />}
        placeholder={<EmptyPlaceholder />}
      >
        <VirtualList rows={changes.items} scroller={scroller}>
          {({ title, balance: amount, time, currentBalance }, index) => (
            <div key={index} className={styles.change}>
              <b className={styles.title}>{title}</b>
              <b>{amount}</b>
              <span>{time}</span>
              <span>
                {t('balance')} {currentBalance}
              </span>
            </div>
          )}
        </VirtualList>
      </RefreshListView>
    </Page>
  );
});

/**
 * Each row has four boxes, for the title, the amount, the time and the balance, and reuses the
 * style of the real rows so that both have the same layout.
 */
const ChangesSkeleton = () => (
  <div aria-busy>
    {Array.from({ length: 10 }, (_, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: the rows are all alike
      <div key={index} className={styles.change}>
        <SkeletonBox width={120} height={17} radius={4} />
        <SkeletonBox width={24} height={17} radius={4} />
        <SkeletonBox width={96} height={14} radius={4} />
        <SkeletonBox width={56} height={14} radius={4} />
      </div>
    ))}
  </div>
);
