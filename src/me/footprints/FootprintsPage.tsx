/*
 * Shows the user's recently opened profiles, posts and places in three tabs.
 * `FootprintsController` owns the lists and the selected tab, which the labels and the swipe area
 * share, so a tap and a swipe lead to the same state. `Tab` decides between a list, a placeholder
 * and nothing, and gives the list its scroll container. Posts and places are drawn from the copies
 * on the phone, and posts are also fetched again to update their likes.
 */
import { observer } from 'mobx-react-lite';
import { type ReactNode, type RefObject, useEffect, useRef } from 'react';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { usePageController } from '@/app/navigation/useLayer';
import { useServices } from '@/app/services';
import type { Footprint } from '@/app/stores/footprints';
import { t } from '@/app/texts/texts';
import { relativeTimeText } from '@/app/timeLabels';
import type { PostRevalidator } from '@/feed/store/PostRevalidator';
import { usePostStore } from '@/feed/store/postStoreOf';
import { formatDistanceFromMe } from '@/map/distances';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { PlaceLogo } from '@/ui_kit/images/PlaceLogo';
import { Page } from '@/ui_kit/layout/Page';
import { RefreshListView } from '@/ui_kit/lists/RefreshListView';
import { VirtualList } from '@/ui_kit/lists/VirtualList';
import { SwipeTabs } from '@/ui_kit/panels/SwipeTabs';
import { TabLabels } from '@/ui_kit/panels/TabLabels';
import { EmptyPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import { PostGrid, PostTile } from '../likes/PostGrid';
import { FootprintsController } from './FootprintsController';
import styles from './FootprintsPage.module.css';
import { VisitedPeople } from './VisitedPeople';

export default observer(function FootprintsPage() {
  const footprints = usePageController((services, signal) => new FootprintsController(services, signal));
  // `select` is taken off the controller and called without it, which works only because the
  // controller binds its methods with `autoBind`.
  const { tab, select, users, posts, places, revalidator } = footprints;
  return (
    <Page title={t('footprints')} scrolls={false} testId="foot_history">
      <div className={styles.page}>
        <TabLabels wide labels={[t('users'), t('posts'), t('places')]} selected={tab} onSelect={select} />
        <SwipeTabs selected={tab} onSelect={select}>
          <Tab items={users}>
            {(visited, scroller) => <VisitedPeople visited={visited} scroller={scroller} />}
          </Tab>
          <Tab items={posts}>
            {(opened, scroller) => (
              <OpenedPosts opened={opened} scroller={scroller} revalidator={revalidator} />
            )}
          </Tab>
          <Tab items={places}>
            {(visited, scroller) => (
              <VirtualList rows={visited} scroller={scroller}>
                {(place) => <VisitedPlace key={place.club_id} place={place} />}
              </VirtualList>
            )}
          </Tab>
        </SwipeTabs>
      </div>
    </Page>
  );
});

interface TabProps<Item> {
  items?: readonly Item[];
  /**
   * Called only with a list that has at least one item, so the callers don't handle missing or
   * empty lists.
   */
  children: (items: readonly Item[], scroller: RefObject<HTMLElement | null>) => ReactNode;
}

/**
 * Distinguishes three states: undefined items are still being read and show nothing, an empty list
 * shows the placeholder, and other lists are passed to `children`. Without the first state, the
 * placeholder would flash before the phone's storage has been read.
 */
function Tab<Item>({ items, children }: TabProps<Item>) {
  // Each tab has its own scroll container. The lists inside receive the same ref, so that they
  // work with the element that actually scrolls.
  const scroller = useRef<HTMLDivElement>(null);
  return (
    <RefreshListView ref={scroller}>
      {items && items.length > 0 && children(items, scroller)}
      {items?.length === 0 && <EmptyPlaceholder text={t('noVisitHistory')} />}
    </RefreshListView>
  );
}

interface OpenedPostsProps {
  opened: readonly Footprint<'post'>[];
  revalidator: PostRevalidator;
  scroller: RefObject<HTMLElement | null>;
}

/**
 * Needs no `observer`, because it reads only its props. The tiles observe the post store
 * themselves, so a new number of likes doesn't render the whole grid again.
 */
function OpenedPosts({ opened, revalidator, scroller }: OpenedPostsProps) {
  // The grid takes only ids, so the map leads back from an id to its stored copy. It also removes
  // duplicates, which would give two tiles the same key: ids 4, 9, 4 become 4, 9, with the last
  // copy of 4. The `!` below relies on the grid using only ids from this map.
  const posts = new Map(opened.map((post) => [post.post_id, post]));
  return (
    <PostGrid postIds={[...posts.keys()]} scroller={scroller}>
      {(postId) => <OpenedPost key={postId} opened={posts.get(postId)!} revalidator={revalidator} />}
    </PostGrid>
  );
}

interface OpenedPostProps {
  opened: Footprint<'post'>;
  revalidator: PostRevalidator;
}

/** Shows the stored copy of a post, but with its current number of likes. */
const OpenedPost = observer(function OpenedPost({ opened, revalidator }: OpenedPostProps) {
  // These values date from when the copy was stored. Of them, only the number of likes is replaced
  // below.
  const { post_id: postId, type, image, content, like_count } = opened;
  // Asks for the current post when the tile appears or gets another id. `void` discards the
  // result, because React would take a returned value for a cleanup function.
  useEffect(() => void revalidator.revalidate(postId), [revalidator, postId]);
  // Falls back to the stored number while the store doesn't know the post. If 12 likes were stored
  // and the store then receives 15, the tile changes from 12 to 15, but keeps its stored text and
  // picture.
  const { likeCount } = usePostStore().post(postId) ?? { likeCount: like_count };
  return <PostTile postId={postId} type={type} content={content} likeCount={likeCount} picture={image} />;
});

const VisitedPlace = observer(function VisitedPlace({ place }: { place: Footprint<'club'> }) {
  const { location } = useServices();
  // Everything in the row comes from the stored visit and can be shown without a request for the
  // place. Only the distance and the relative time depend on the moment of rendering.
  const { club_id: placeId, icon, name, address, latitude, longitude, timestamp } = place;
  return (
    <Pressable
      className={styles.place}
      press="row"
      onClick={() => void openNamedRoute('/nearby_club_index', { clubId: placeId })}
      data-testid="visited_place"
    >
      <PlaceLogo url={icon} size={52} />
      <span className={styles.texts}>
        <b>{name}</b>
        <small>{t('viewedAt', { x: relativeTimeText(timestamp) })}</small>
        <span>{address}</span>
        <small>{formatDistanceFromMe(location, latitude, longitude)}</small>
      </span>
    </Pressable>
  );
});
