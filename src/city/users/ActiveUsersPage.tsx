import { observer } from 'mobx-react-lite';
import { useRef } from 'react';
import type { PageProps } from '@/app/navigation/routeTable';
import { usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { NearbyPeople, NearbyPeopleSkeleton } from '@/people/nearby/NearbyPeople';
import { NearbySettings, NearbySettingsButton } from '@/people/nearby/NearbySettings';
import { Page } from '@/ui_kit/layout/Page';
import { RefreshListView } from '@/ui_kit/lists/RefreshListView';
import { EmptyPlaceholderWithAction } from '@/ui_kit/placeholders/EmptyPlaceholder';
import { ActiveUsersController } from './ActiveUsersController';
import styles from './ActiveUsersPage.module.css';

/** Who is in a region, as rows or as a grid of pictures. */
export default observer(function ActiveUsersPage({ adminCode }: PageProps<'/nearby_nearby_users'>) {
  const page = usePageController((services) => new ActiveUsersController(services, adminCode));
  const scroller = useRef<HTMLDivElement>(null);
  const { users, isPanelOpen, togglePanel, openFilter } = page;
  const { isOpen: isFiltered, isList } = page.filter.current;
  return (
    <Page
      title={t('activeUsers')}
      scrolls={false}
      testId="nearby_users"
      end={<NearbySettingsButton isOpen={isPanelOpen} isFiltered={isFiltered} onClick={togglePanel} />}
    >
      <RefreshListView
        ref={scroller}
        list={users}
        skeleton={<NearbyPeopleSkeleton isList={isList} />}
        placeholder={
          <div className={styles.empty}>
            <EmptyPlaceholderWithAction onAction={openFilter} />
          </div>
        }
      >
        <NearbyPeople people={users.items} isList={isList} scroller={scroller} />
      </RefreshListView>
      <NearbySettings
        isOpen={isPanelOpen}
        onClose={togglePanel}
        isFiltered={isFiltered}
        onFilter={openFilter}
        isList={isList}
        onLayout={page.switchLayout}
      />
    </Page>
  );
});
