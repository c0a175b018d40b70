/*
 * Connects the nearby list of the home controller with its layouts, the filter panel and the
 * access cards. The list, the filter, the right to browse and the panel's open state all come from
 * `home`; the component itself holds only a ref. Without the right to browse, no further pages
 * load, the grid explains the lock, and the access cards appear.
 */
import { observer } from 'mobx-react-lite';
import { useRef } from 'react';
import { NearbyGrid, NearbyPeopleSkeleton, NearbyRows } from '@/people/nearby/NearbyPeople';
import { RefreshListView } from '@/ui_kit/lists/RefreshListView';
import { EmptyPlaceholderWithAction } from '@/ui_kit/placeholders/EmptyPlaceholder';
import type { HomeController } from '../home/HomeController';
import { AccessCards } from './AccessCards';
import { NearbySettings } from './NearbySettings';
import styles from './NearTab.module.css';
import { openNearbyAccessSheet } from './openNearbyAccessSheet';

/** The nearby list on the home tab. */
export const NearTab = observer(function NearTab({ home }: { home: HomeController }) {
  // The list view gets this ref, and the rows or the grid use it too. A new `key` mounts a new
  // list element, so pass on the ref itself and not a saved `current`.
  const scroller = useRef<HTMLDivElement>(null);
  const { nearbyList, mayBrowse, filter } = home;
  // A saved choice of the list layout has no effect while browsing is locked: `true && false`
  // gives the grid and its skeleton. The filter's own setting stays unchanged.
  const isList = filter.current.isList && mayBrowse;
  return (
    <div className={styles.tab} data-locked={!mayBrowse}>
      {/* The key scrolls the list to the top when the filter changes. */}
      <RefreshListView
        key={filter.queryKey}
        ref={scroller}
        className={styles.list}
        list={nearbyList}
        canLoadMore={mayBrowse}
        skeleton={<NearbyPeopleSkeleton isList={isList} />}
        placeholder={
          <div className={styles.empty}>
            <EmptyPlaceholderWithAction onAction={filter.openFilterPage} />
          </div>
        }
        testId="near"
      >
        {isList ? (
          <NearbyRows people={nearbyList.items} scroller={scroller} />
        ) : (
          <NearbyGrid
            people={nearbyList.items}
            scroller={scroller}
            explainLock={mayBrowse ? undefined : openNearbyAccessSheet}
          />
        )}
      </RefreshListView>
      <NearbySettings
        className={styles.settings}
        isOpen={home.isFilterPanelOpen}
        onClose={home.toggleFilterPanel}
        filter={filter}
        hasLayouts={mayBrowse}
      />
      {!mayBrowse && (
        <div className={styles.access}>
          <AccessCards />
        </div>
      )}
    </div>
  );
});
