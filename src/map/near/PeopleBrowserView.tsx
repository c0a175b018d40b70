import { observer } from 'mobx-react-lite';
import { type ReactNode, useRef } from 'react';
import { t } from '@/app/texts/texts';
import { NearbyGrid, NearbyPeopleSkeleton, NearbyRows } from '@/people/nearby/NearbyPeople';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { Page } from '@/ui_kit/layout/Page';
import { RefreshListView } from '@/ui_kit/lists/RefreshListView';
import { EmptyPlaceholderWithAction } from '@/ui_kit/placeholders/EmptyPlaceholder';
import { LockedListFooter } from './LockedListFooter';
import { NearbySettings, NearbySettingsButton } from './NearbySettings';
import type { PeopleBrowser } from './PeopleBrowser';
import styles from './PeopleBrowserView.module.css';

interface PeopleBrowserViewProps {
  page: PeopleBrowser;
  title: string;
  /**
   * If set, people are blurred and the filter isn't available. Called when the user taps a person or reaches
   * the end of the list.
   */
  explainLock?: () => void;
  bottom?: ReactNode;
  testId: string;
}

/** People as rows or as a grid of pictures, with a filter panel that opens from the title bar. */
export const PeopleBrowserView = observer(function PeopleBrowserView(props: PeopleBrowserViewProps) {
  const { page, explainLock } = props;
  const isLocked = explainLock !== undefined;
  const scroller = useRef<HTMLDivElement>(null);
  const { users, filter, isPanelOpen, togglePanel } = page;
  const { isOpen: isFiltered } = filter.current;
  const isList = filter.current.isList && !isLocked;
  return (
    <Page
      title={props.title}
      scrolls={false}
      bottom={props.bottom}
      testId={props.testId}
      end={
        isLocked ? (
          <Pressable label={t('more')} onClick={explainLock}>
            <Icon name="assets/images/near_info_44.svg" width={44} />
          </Pressable>
        ) : (
          <NearbySettingsButton isOpen={isPanelOpen} isFiltered={isFiltered} onClick={togglePanel} />
        )
      }
    >
      {/* The key makes the list scroll to the top when the filter changes. */}
      <RefreshListView
        key={filter.queryKey}
        ref={scroller}
        list={users}
        canLoadMore={!isLocked}
        skeleton={<NearbyPeopleSkeleton isList={isList} />}
        placeholder={
          <div className={styles.empty}>
            <EmptyPlaceholderWithAction onAction={filter.openFilterPage} />
          </div>
        }
      >
        {isList ? (
          <NearbyRows people={users.items} scroller={scroller} />
        ) : (
          <NearbyGrid people={users.items} scroller={scroller} explainLock={explainLock} />
        )}
        {isLocked && !users.empty && <LockedListFooter explainLock={explainLock} />}
      </RefreshListView>
      <NearbySettings isOpen={isPanelOpen} onClose={togglePanel} filter={filter} />
    </Page>
  );
});
