/*
 * Shows a grid of users with a role filter above it and, when allowed, a button to start one's own
 * Sparkle. The controller holds the list and the chosen roles, and the filter sheet gets the same
 * controller, so confirming a choice there reloads the grid here. The user's own status comes
 * separately from the countdown, which decides whether the footer with the button appears.
 */
import { observer } from 'mobx-react-lite';
import { useRef } from 'react';
import type { PageProps } from '@/app/navigation/routeTable';
import { usePageController } from '@/app/navigation/useLayer';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { PersonCell } from '@/people/nearby/PersonCell';
import { GradientActionButton } from '@/ui_kit/buttons/GradientActionButton';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { useAutoRetry } from '@/ui_kit/feedback/useAutoRetry';
import { Icon } from '@/ui_kit/images/Icon';
import { Page } from '@/ui_kit/layout/Page';
import { RefreshListView } from '@/ui_kit/lists/RefreshListView';
import { splitIntoRows } from '@/ui_kit/lists/splitIntoRows';
import { VirtualList } from '@/ui_kit/lists/VirtualList';
import { GridSkeleton } from '@/ui_kit/placeholders/GridSkeleton';
import { userRoleLabel } from '@/ui_kit/users/userRoleLabel';
import { useCallCountdown } from './CallCountdown';
import { SparkleListController } from './SparkleListController';
import styles from './SparkleListPage.module.css';
import { SparkleRoleFilterSheet } from './SparkleRoleFilterSheet';

/**
 * The number of users in a full row. The 21 placeholders of the skeleton therefore fill seven
 * rows.
 */
const COLUMNS = 3;

/**
 * Lists all users whose Sparkle (a paid promotion of their profile) is running. `callStatus` is the status of the
 * user's own Sparkle, if the previous page has already loaded it.
 */
export default observer(function SparkleListPage({ callStatus }: PageProps<'/convo_calling'>) {
  const services = useServices();
  const sparkles = usePageController(() => new SparkleListController(services, callStatus));
  const { callingUsers } = sparkles;
  // The list can be shown without this status; only the footer depends on it. A failed load is
  // handed to `useAutoRetry`, because the button would otherwise stay hidden with nothing on the
  // page to press for another try.
  const { canStart, hasFailed, load } = useCallCountdown();
  useAutoRetry(hasFailed, load);
  // Shared by two components: `RefreshListView` fills the ref, and `VirtualList` reads it to
  // follow the scrolling. `Page` itself has scrolling turned off.
  const scroller = useRef<HTMLDivElement>(null);
  // Seven users give rows of 3, 3 and 1. No row may be empty, because each row takes its key from
  // its first user.
  const rows = splitIntoRows(callingUsers.items, COLUMNS);
  // Nothing waits for a result here, because the sheet reports the choice by calling
  // `confirmRoleFilter` on the controller.
  const openFilter = () => void showRoundedBottomSheet(<SparkleRoleFilterSheet sparkles={sparkles} />);
  const filter = (
    <Pressable label={t('roleFilter')} onClick={openFilter}>
      <Icon name="assets/images/home_pop_filter_40.svg" width={44} />
    </Pressable>
  );
  const picture = services.settings.isDark ? undefined : 'assets/source/call_main_bg.svg';
  return (
    <Page title={t('sparkleNow')} end={filter} picture={picture} scrolls={false} testId="calling">
      {/* The key scrolls the list to the top when the filter changes. */}
      <RefreshListView
        key={sparkles.selectedRoles.join()}
        ref={scroller}
        list={callingUsers}
        className={styles.list}
        skeleton={<GridSkeleton className={styles.grid} count={21} radius={10} />}
      >
        <div className={styles.grid}>
          <VirtualList rows={rows} scroller={scroller}>
            {(row) => (
              <div key={row[0]!.userId} className={styles.cells}>
                {row.map(({ userId, role, isHighlighted }) => (
                  <PersonCell
                    key={userId}
                    userId={userId}
                    role={userRoleLabel(role)}
                    isHighlighted={isHighlighted}
                  />
                ))}
              </div>
            )}
          </VirtualList>
        </div>
      </RefreshListView>
      {canStart && (
        <footer className={styles.start}>
          <GradientActionButton onClick={sparkles.openOwnSparkle}>{t('sparkleNow')}</GradientActionButton>
        </footer>
      )}
    </Page>
  );
});
