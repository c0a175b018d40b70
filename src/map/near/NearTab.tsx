import { observer } from 'mobx-react-lite';
import { useRef } from 'react';
import { t } from '@/app/texts/texts';
import { NearbyPeople, NearbyPeopleSkeleton } from '@/people/nearby/NearbyPeople';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { RefreshListView } from '@/ui_kit/lists/RefreshListView';
import { EmptyPlaceholderWithAction } from '@/ui_kit/placeholders/EmptyPlaceholder';
import type { HomeController } from '../home/HomeController';
import { AccessCards } from './AccessCards';
import styles from './NearTab.module.css';
import { openNearbyAccessSheet } from './openNearbyAccessSheet';

/** The people around the user, as a grid of pictures or a list. */
export const NearTab = observer(function NearTab({ home }: { home: HomeController }) {
  const scroller = useRef<HTMLDivElement>(null);
  const { near, mayBrowse, filter } = home;
  const isList = filter.current.isList && mayBrowse;
  return (
    <div className={styles.tab} data-locked={!mayBrowse}>
      <RefreshListView
        ref={scroller}
        className={styles.list}
        list={near}
        loads={mayBrowse}
        skeleton={<NearbyPeopleSkeleton isList={isList} />}
        placeholder={
          <div className={styles.empty}>
            <EmptyPlaceholderWithAction onAction={() => void home.openFilter()} />
          </div>
        }
        testId="near"
      >
        <NearbyPeople
          people={near.items}
          isList={isList}
          scroller={scroller}
          onLocked={mayBrowse ? undefined : openNearbyAccessSheet}
        />
      </RefreshListView>
      <FilterPanel home={home} />
      {!mayBrowse && (
        <div className={styles.access}>
          <AccessCards />
        </div>
      )}
    </div>
  );
});

/** Comes down over the list. */
const FilterPanel = observer(function FilterPanel({ home }: { home: HomeController }) {
  const { isFilterPanelOpen, filter, mayBrowse } = home;
  const { isOpen, isList } = filter.current;
  return (
    <div className={styles.veil} data-open={isFilterPanelOpen} inert={!isFilterPanelOpen}>
      <button
        type="button"
        className={styles.barrier}
        aria-label={t('cancel')}
        onClick={() => home.closeFilterPanel()}
      />
      <div className={styles.panel}>
        <Pressable className={styles.row} press="row" onClick={() => void home.openFilter()}>
          <Icon name="assets/images/home_pop_filter_40.svg" width={40} />
          {t('filters')}
          <span className={styles.state}>{t(isOpen ? 'on' : 'off')}</span>
          <Icon name="assets/images/arrow_right_10.svg" width={10} color="var(--secondary)" />
        </Pressable>
        <Pressable
          className={styles.row}
          press="row"
          disabled={!mayBrowse}
          onClick={() => home.switchLayout()}
        >
          <Icon name={`assets/images/home_pop_${isList ? 'grid' : 'list'}_40.svg`} width={40} />
          {t(isList ? 'gridView' : 'listView')}
        </Pressable>
      </div>
    </div>
  );
});
