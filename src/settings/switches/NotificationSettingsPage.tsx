/*
 * Shows the switches for notifications. If the device blocks the app's notifications, a row above
 * them leads to the app's system settings. `SwitchRows` does the reading and changing of the
 * switches.
 */
import { observer } from 'mobx-react-lite';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { openAppSettings } from '@/device/appSettings';
import { Page } from '@/ui_kit/layout/Page';
import { Row, RowCard } from '@/ui_kit/rows/Row';
import { type SwitchRowData, SwitchRows } from './SwitchRows';

/**
 * Holds text keys, not translated texts, because `SwitchRows` translates them when it renders. No
 * row has a `confirmation`, so each switch changes without a question. `pushUnfollow` is the only
 * one here that is limited to members.
 */
const notices: SwitchRowData[] = [
  { name: 'pushReply', title: 'notifyReplies', note: 'notifyRepliesHint' },
  { name: 'pushFollow', title: 'notifyNewFans', note: 'notifyNewFansHint' },
  { name: 'pushVisit', title: 'notifyVisits', note: 'notifyVisitsHint' },
  { name: 'pushLike', title: 'notifyLikes', note: 'notifyLikesHint' },
  { name: 'pushPost', title: 'notifyPosts', note: 'notifyPostsHint' },
  { name: 'pushNewNearby', title: 'notifyNearbyUsers', note: 'notifyNearbyUsersHint' },
  { name: 'pushUnfollow', title: 'notifyUnfollows', note: 'notifyUnfollowsHint' },
];

export default observer(function NotificationSettingsPage() {
  const { notifications } = useServices();
  return (
    <Page title={t('notificationSettings')} background="gray" testId="setting_notify">
      {notifications.areBlocked && (
        <RowCard>
          <Row title={t('notificationsBlocked')} onClick={openAppSettings} />
        </RowCard>
      )}
      <RowCard>
        <SwitchRows rows={notices} />
      </RowCard>
    </Page>
  );
});
