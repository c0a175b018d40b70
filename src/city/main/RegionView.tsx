/*
 * Lays out one region as a single scrolling list of places, people and posts, and provides the
 * skeleton used before a region is known. Refreshing goes through `RegionContent` and reloads all
 * three parts, whereas loading more and prepending concern only the posts.
 */
import { observer } from 'mobx-react-lite';
import type { RefObject } from 'react';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { Waterfall } from '@/feed/waterfall/Waterfall';
import { RefreshListView } from '@/ui_kit/lists/RefreshListView';
import { EmptyPlaceholder, FailedPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import { WaterfallSkeleton } from '@/ui_kit/placeholders/WaterfallSkeleton';
import { useCity } from './CityTabController';
import { PlaceStrip, placesSkeleton } from './PlaceStrip';
import type { RegionContent } from './RegionContent';
import styles from './RegionView.module.css';
import { Strip } from './Strip';
import { UserStrip, usersSkeleton } from './UserStrip';

interface ContentProps {
  content: RegionContent;
}

export const RegionView = observer(function RegionView({ content }: ContentProps) {
  const { posts, refresh } = content;
  // The controller owns this ref, so its `scrollToTop` moves the list rendered here. The waterfall
  // gets the same ref.
  const { scroller } = useCity();
  const { loaded, failed, empty, more, loadMore, prependNew } = posts;
  // False while the posts are loading for the first time, too, so neither further pages nor the
  // button to the feed are offered before there are posts. Likewise, the list below reports a
  // failure only once posts have loaded: with `loaded` false and `failed` true it gets false, and
  // `Posts` shows the error instead.
  const hasPosts = loaded && !empty;
  const openFeed = () => openNamedRoute('/nearby_nearby_feed', { adminCode: content.region.adminCode });
  // Each strip shows its own skeleton and error, so the list as a whole always counts as loaded.
  const list = { refresh, prependNew, loadMore, more, loaded: true, failed: loaded && failed };
  return (
    <RefreshListView ref={scroller} className={styles.list} list={list} canLoadMore={hasPosts} testId="city">
      <PlaceStrip content={content} />
      <UserStrip content={content} />
      <Strip title="cityFeed" onMore={hasPosts ? openFeed : undefined}>
        <Posts content={content} scroller={scroller} />
      </Strip>
    </RefreshListView>
  );
});

interface PostsProps extends ContentProps {
  scroller: RefObject<HTMLDivElement | null>;
}

/**
 * `loaded` is checked before `failed`, so posts that are already there stay visible when a later
 * request fails. The retry button reloads the whole region, not just the posts.
 */
const Posts = observer(function Posts({ content: { posts, refresh }, scroller }: PostsProps) {
  if (posts.loaded && posts.empty) return <EmptyPlaceholder />;
  if (posts.loaded) return <Waterfall list={posts} scroller={scroller} />;
  if (posts.failed) return <FailedPlaceholder onRetry={() => void refresh()} />;
  return <WaterfallSkeleton />;
});

/** Shown while the app determines the user's region. */
export const RegionSkeleton = observer(function RegionSkeleton() {
  return (
    <div className={styles.skeleton}>
      <Strip title="cityPlaces">{placesSkeleton}</Strip>
      <Strip title="cityOnline">{usersSkeleton}</Strip>
      <Strip title="cityFeed">
        <WaterfallSkeleton />
      </Strip>
    </div>
  );
});
