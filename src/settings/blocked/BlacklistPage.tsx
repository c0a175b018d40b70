/*
 * Shows the blocked people in a virtualized list that can be refreshed. The page creates a
 * `BlacklistController`, renders the people in its `list`, and passes a tap on a row back to
 * `open`, which decides between the person's page and the offer to remove them.
 */
import { observer } from 'mobx-react-lite';
import { useRef } from 'react';
import type { UserBlacklist } from '@/api/schema/gen/sns/v1/sns_pb';
import { usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { usePeople } from '@/people/People';
import { regionName } from '@/regions/regionName';
import { Page } from '@/ui_kit/layout/Page';
import { RefreshListView } from '@/ui_kit/lists/RefreshListView';
import { VirtualList } from '@/ui_kit/lists/VirtualList';
import { EmptyPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import { PostListSkeleton } from '@/ui_kit/placeholders/PostListSkeleton';
import { bodyFacts } from '@/ui_kit/users/bodyFacts';
import { PersonFact, PersonRow } from '@/ui_kit/users/PersonRow';
import { BlacklistController } from './BlacklistController';

export default observer(function BlacklistPage() {
  const blocked = usePageController((services) => new BlacklistController(services));
  // Attached to `RefreshListView` and also handed to `VirtualList`, so that both work with the
  // same scrolling element.
  const scroller = useRef<HTMLDivElement>(null);
  return (
    <Page title={t('blockList')} scrolls={false} testId="black_list">
      <RefreshListView
        ref={scroller}
        list={blocked.list}
        skeleton={<PostListSkeleton kind="user" count={10} />}
        placeholder={<EmptyPlaceholder />}
      >
        <VirtualList rows={blocked.list.items} scroller={scroller}>
          {(user) => <BlockedRow key={user.userId} user={user} onClick={() => blocked.open(user)} />}
        </VirtualList>
      </RefreshListView>
    </Page>
  );
});

/**
 * Combines two sources: `person` comes from the shared `People` store, while the time, district
 * and body facts come from the block list's own entry. `time` is shown exactly as it arrives,
 * after the label.
 */
const BlockedRow = observer(function BlockedRow(props: { user: UserBlacklist; onClick: () => void }) {
  const { user, onClick } = props;
  const { district, time } = user;
  return (
    <PersonRow
      person={usePeople().get(user.userId)}
      corner={`${t('blockedSince')} ${time}`}
      onClick={onClick}
      testId="blocked_user"
    >
      <PersonFact>{bodyFacts(user)}</PersonFact>
      <PersonFact>{regionName(district)}</PersonFact>
    </PersonRow>
  );
});
