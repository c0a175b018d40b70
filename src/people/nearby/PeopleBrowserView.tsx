/*
 * Shows the people of a `PeopleBrowser` below a title bar whose button opens the filter panel. The
 * list, the filter and the panel's state belong to the page object, and this view re-renders when
 * what it reads from them changes. With `onLocked`, an info button replaces the settings button,
 * the list is told not to load, and `LockedEnd` follows the people.
 */
import { observer } from 'mobx-react-lite';
import { type ReactNode, useRef } from 'react';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { Page } from '@/ui_kit/layout/Page';
import { RefreshListView } from '@/ui_kit/lists/RefreshListView';
import { EmptyPlaceholderWithAction } from '@/ui_kit/placeholders/EmptyPlaceholder';
import { LockedEnd } from './LockedEnd';
import { NearbyPeople, NearbyPeopleSkeleton } from './NearbyPeople';
import { NearbySettings, NearbySettingsButton } from './NearbySettings';
import type { PeopleBrowser } from './PeopleBrowser';
import styles from './PeopleBrowserView.module.css';

interface PeopleBrowserViewProps {
  /**
   * Its `ready` starts the list and resets it when the filter changes, so the view does neither.
   */
  page: PeopleBrowser;
  title: string;
  /** People are hidden from the user, and there are no settings: a tap on either explains why. */
  onLocked?: () => void;
  bottom?: ReactNode;
  testId: string;
}

/** People as rows or as a grid of pictures, with the filter that drops down from the title bar. */
export const PeopleBrowserView = observer(function PeopleBrowserView(props: PeopleBrowserViewProps) {
  const { page, onLocked } = props;
  // Set by the list view and handed to the people inside it, whose virtual list needs the
  // scrolling element.
  const scroller = useRef<HTMLDivElement>(null);
  // `togglePanel` works detached from `page` because the class binds its methods. It also serves
  // as the panel's `onClose`, so it must be called there only while the panel is open.
  const { users, filter, isPanelOpen, togglePanel } = page;
  // This `isOpen` belongs to the filter and marks the button as filtered; whether the panel is
  // open is `isPanelOpen`.
  const { isOpen: isFiltered } = filter.current;
  // Locked people appear as a grid even if the filter asks for rows, since the cells can hide who
  // somebody is.
  const isList = filter.current.isList && !onLocked;
  return (
    <Page
      title={props.title}
      scrolls={false}
      bottom={props.bottom}
      testId={props.testId}
      end={
        onLocked ? (
          <Pressable label={t('more')} onClick={onLocked}>
            <Icon name="assets/images/near_info_44.svg" width={44} />
          </Pressable>
        ) : (
          <NearbySettingsButton isOpen={isPanelOpen} isFiltered={isFiltered} onClick={togglePanel} />
        )
      }
    >
      {/* Another filter's people begin at the top. */}
      <RefreshListView
        key={filter.queryKey}
        ref={scroller}
        list={users}
        loads={!onLocked}
        skeleton={<NearbyPeopleSkeleton isList={isList} />}
        placeholder={
          <div className={styles.empty}>
            <EmptyPlaceholderWithAction onAction={filter.openFilterPage} />
          </div>
        }
      >
        <NearbyPeople people={users.items} isList={isList} scroller={scroller} onLocked={onLocked} />
        {onLocked && !users.empty && <LockedEnd onLocked={onLocked} />}
      </RefreshListView>
      <NearbySettings isOpen={isPanelOpen} onClose={togglePanel} filter={filter} />
    </Page>
  );
});
