/*
 * Shows followed people and followers as two tabs that can be swiped. The route's `pageIndex`
 * selects the first tab, and afterwards the controller's `tab` drives both the labels and the
 * panels. Each panel is a `PeopleList` with its own scroller, which is why the page itself doesn't
 * scroll. Rows get only a user id and read the person from the people store, so a follow or a new
 * status reaches them without a change to the list.
 */
import { observer } from 'mobx-react-lite';
import { useRef } from 'react';
import type { PageProps } from '@/app/navigation/routeTable';
import { usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { usePeople } from '@/people/People';
import { Page } from '@/ui_kit/layout/Page';
import type { PagedList } from '@/ui_kit/lists/PagedList';
import { RefreshListView } from '@/ui_kit/lists/RefreshListView';
import { VirtualList } from '@/ui_kit/lists/VirtualList';
import { SwipeTabs } from '@/ui_kit/panels/SwipeTabs';
import { TabLabels } from '@/ui_kit/panels/TabLabels';
import { EmptyPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import { PostListSkeleton } from '@/ui_kit/placeholders/PostListSkeleton';
import { bodyFacts } from '@/ui_kit/users/bodyFacts';
import { PersonFact, PersonRow } from '@/ui_kit/users/PersonRow';
import { FollowButton } from './FollowButton';
import { FriendsController } from './FriendsController';

export default observer(function FriendsPage({ pageIndex }: PageProps<'/me_friend_list'>) {
  const friends = usePageController((services) => new FriendsController(services, pageIndex));
  // `select` works without its object because the controller binds its methods. The labels and the
  // panels below must keep the order of `friendsTabs`: 0 for followed people, 1 for followers.
  const { tab, select } = friends;
  return (
    <Page
      title={<TabLabels labels={[t('follow'), t('fans')]} selected={tab} onSelect={select} />}
      scrolls={false}
      testId="friend_list"
    >
      <SwipeTabs selected={tab} onSelect={select}>
        <PeopleList list={friends.following} empty={t('noFollowing')} />
        <PeopleList list={friends.followers} empty={t('noFans')} />
      </SwipeTabs>
    </Page>
  );
});

const PeopleList = observer(function PeopleList({ list, empty }: { list: PagedList<number>; empty: string }) {
  // The refresh view fills this ref and the virtual list reads it, so both work with the same
  // scrolling element.
  const scroller = useRef<HTMLDivElement>(null);
  return (
    <RefreshListView
      ref={scroller}
      list={list}
      skeleton={<PostListSkeleton kind="user" count={10} />}
      placeholder={<EmptyPlaceholder text={empty} />}
    >
      <VirtualList rows={list.items} scroller={scroller}>
        {(userId) => <FriendRow key={userId} userId={userId} />}
      </VirtualList>
    </RefreshListView>
  );
});

const FriendRow = observer(function FriendRow({ userId }: { userId: number }) {
  const person = usePeople().get(userId);
  // Empty parts are filtered out before joining, so no stray space appears. With a distance of
  // '0.2km' and `hiddenOnline` set, the second fact is just '0.2km'.
  const { age, height, weight, distance, hiddenOnline, onlineTime } = person;
  return (
    <PersonRow person={person} end={<FollowButton userId={userId} />} testId="friend">
      <PersonFact>{bodyFacts({ age, height, weight })}</PersonFact>
      <PersonFact>{[distance, !hiddenOnline && onlineTime].filter(Boolean).join(' ')}</PersonFact>
    </PersonRow>
  );
});
