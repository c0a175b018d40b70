/*
 * Shows the switches that hide the user from others, and a row that leads to the block list. The
 * switches work through `SwitchRows`, while the row takes its number from the local store, which
 * an effect brings up to date.
 */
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

/**
 * `hiddenOnline` and `hiddenLocation` are also in `membersOnly`, so turning them on without a
 * membership opens the membership offer.
 */
const visibilitySwitches: SwitchRowData[] = [
  { name: 'hiddenMap', title: 'privacyHideFromMap', note: 'privacyHideFromMapHint' },
  { name: 'hiddenNearby', title: 'privacyHideFromNearby', note: 'privacyHideFromNearbyHint' },
  { name: 'hiddenIncity', title: 'privacyHideFromActive', note: 'privacyHideFromActiveHint' },
  { name: 'HiddenLikingList', title: 'privacyHideLikes', note: 'privacyHideLikesHint' },
  { name: 'hiddenOnline', title: 'privacyHideOnline', note: 'privacyHideOnlineHint' },
  { name: 'hiddenLocation', title: 'privacyHideDistance', note: 'privacyHideDistanceHint' },
];

/**
 * Used here only for display: with 12 people blocked, a member sees "12/200" and others see
 * "12/50".
 */
const MAX_BLOCKED_PEOPLE = { member: 200, nonMember: 50 };

export default observer(function PrivacySettingsPage() {
  const services = useServices();
  const { store, currentUser } = services;
  // Updates the number of blocked people, which is stored under `countKey`. Also runs when the user returns
  // from the block list. Pending blocks are sent first, so that the server's number includes them.
  useEffect(() => {
    // The result of `getCount` is not used here, because the row reads the number from the store.
    void mutationQueueOf(services).flush('block').then(SnsBlacklist.getCount);
  }, [services]);
  // Until a number is stored under this key, the row stays blank, which keeps "not known" apart
  // from a real 0.
  const countKey = currentUser.userKey('_my_block_list_count');
  const maxCount = currentUser.isVip ? MAX_BLOCKED_PEOPLE.member : MAX_BLOCKED_PEOPLE.nonMember;
  return (
    <Page title={t('privacySettings')} background="gray" testId="setting_privacy">
      <RowCard>
        <SwitchRows rows={visibilitySwitches} />
      </RowCard>
      <RowCard>
        <Row
          title={t('blockList')}
          value={store.has(countKey) ? `${store.getInt(countKey)}/${maxCount}` : ''}
          onClick={() => openNamedRoute('/me_black_list')}
        />
      </RowCard>
    </Page>
  );
});
