import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { SnsBlacklist } from '@/api/client/sns';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { useServices } from '@/app/services';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { t } from '@/app/texts/texts';
import { Page } from '@/ui_kit/layout/Page';
import { Row, RowCard } from '@/ui_kit/rows/Row';
import { type SwitchRowData, SwitchRows } from './SwitchRows';

const hiding: SwitchRowData[] = [
  { name: 'hiddenMap', title: 'privacyHideFromMap', note: 'privacyHideFromMapHint' },
  { name: 'hiddenNearby', title: 'privacyHideFromNearby', note: 'privacyHideFromNearbyHint' },
  { name: 'hiddenIncity', title: 'privacyHideFromActive', note: 'privacyHideFromActiveHint' },
  { name: 'HiddenLikingList', title: 'privacyHideLikes', note: 'privacyHideLikesHint' },
  { name: 'hiddenOnline', title: 'privacyHideOnline', note: 'privacyHideOnlineHint' },
  {
    name: 'hiddenLocation',
    title: 'privacyHideDistance',
    note: 'privacyHideDistanceHint',
  },
];

/** How many people may be blocked. */
const MAX_BLOCKED = { member: 200, other: 50 };

export default observer(function PrivacySettingsPage() {
  const services = useServices();
  const { store, currentUser } = services;
  // Also on the way back from the list, where some may have been let go. The server must have heard of it.
  useEffect(() => {
    void mutationQueueOf(services).flush('block').then(SnsBlacklist.getCount);
  }, [services]);
  const count = currentUser.userKey('_my_block_list_count');
  const most = currentUser.isVip ? MAX_BLOCKED.member : MAX_BLOCKED.other;
  return (
    <Page title={t('privacySettings')} background="grey" testId="setting_privacy">
      <RowCard>
        <SwitchRows rows={hiding} />
      </RowCard>
      <RowCard>
        <Row
          title={t('blockList')}
          value={store.has(count) ? `${store.getInt(count)}/${most}` : ''}
          onClick={() => openNamedRoute('/me_black_list')}
        />
      </RowCard>
    </Page>
  );
});
