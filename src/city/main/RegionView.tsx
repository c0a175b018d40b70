import { observer } from 'mobx-react-lite';
import { type ReactNode, type RefObject, useEffect, useRef } from 'react';
import type { PlaceSummary } from '@/api/client/club';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { type TextKey, t } from '@/app/texts/texts';
import { Waterfall } from '@/feed/waterfall/Waterfall';
import { usePeople } from '@/people/People';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { useAutoRetry } from '@/ui_kit/feedback/useAutoRetry';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import { PlaceLogo } from '@/ui_kit/images/PlaceLogo';
import { UserAvatar } from '@/ui_kit/images/UserAvatar';
import type { PagedList } from '@/ui_kit/lists/PagedList';
import { RefreshListView } from '@/ui_kit/lists/RefreshListView';
import { EmptyPlaceholder, FailedPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import { SkeletonBox } from '@/ui_kit/placeholders/SkeletonBox';
import { WaterfallSkeleton } from '@/ui_kit/placeholders/WaterfallSkeleton';
import { openUserPage } from '@/ui_kit/users/openUserPage';
import { useCity } from './CityTabController';
import type { RegionContent } from './RegionContent';
import styles from './RegionView.module.css';

interface ContentProps {
  content: RegionContent;
}

export const RegionView = observer(function RegionView({ content }: ContentProps) {
  const { posts, refresh } = content;
  const scroller = useRef<HTMLDivElement>(null);
  const city = useCity();
  useEffect(() => {
    city.scrollToTop = () => scroller.current?.scrollTo({ top: 0, behavior: 'smooth' });
  }, [city]);
  const { loaded, failed, empty, more, loadMore, prependNew } = posts;
  const hasPosts = loaded && !empty;
  const openFeed = () => openNamedRoute('/nearby_nearby_feed', { adminCode: content.region.adminCode });
  return (
    <RefreshListView
      ref={scroller}
      className={styles.list}
      list={{ refresh, prependNew, loadMore, more, loaded: true, failed: loaded && failed }}
      canLoadMore={hasPosts}
      testId="city"
    >
      <Places content={content} />
      <Users content={content} />
      <Strip title="cityFeed" onMore={hasPosts ? openFeed : undefined}>
        <Posts content={content} scroller={scroller} />
      </Strip>
    </RefreshListView>
  );
});

interface PostsProps extends ContentProps {
  scroller: RefObject<HTMLDivElement | null>;
}

const Posts = observer(function Posts({ content: { posts, refresh }, scroller }: PostsProps) {
  if (posts.loaded)
    return posts.empty ? <EmptyPlaceholder /> : <Waterfall list={posts} scroller={scroller} />;
  return posts.failed ? <FailedPlaceholder onRetry={() => void refresh()} /> : <WaterfallSkeleton />;
});

/** Shown while the app finds out in which region the user is. */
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

interface StripProps {
  title: TextKey;
  onMore?: () => void;
  children: ReactNode;
}

const Strip = observer(function Strip({ title, onMore, children }: StripProps) {
  return (
    <section className={styles.strip}>
      <header className={styles.head}>
        <h2>{t(title)}</h2>
        {onMore && (
          <Pressable className={styles.more} press="none" onClick={onMore}>
            {t('more')}
            <Icon name="assets/images/arrow_right_10.svg" width={9} />
          </Pressable>
        )}
      </header>
      {children}
    </section>
  );
});

interface StripItemsProps {
  list: Pick<PagedList<unknown>, 'items' | 'loaded' | 'failed' | 'refresh'>;
  skeleton: ReactNode;
  /** Shown if the region has no items. */
  placeholder: ReactNode;
  children: ReactNode;
}

const StripItems = observer(function StripItems(props: StripItemsProps) {
  const { items, loaded, failed, refresh } = props.list;
  useAutoRetry(failed, refresh);
  if (items.length > 0) return props.children;
  if (loaded) return props.placeholder;
  return failed ? <FailedStrip onRetry={refresh} /> : props.skeleton;
});

const Places = observer(function Places({ content }: ContentProps) {
  const { places, region } = content;
  const { items } = places;
  const openList = () =>
    openNamedRoute('/nearby_club_list', { clubList: [...items], adminCode: region.adminCode });
  return (
    <Strip title="cityPlaces" onMore={items.length > 0 ? openList : undefined}>
      <StripItems list={places} skeleton={placesSkeleton} placeholder={<NoPlaces />}>
        <div className={styles.row} data-testid="club_list">
          {items.map((place) => (
            <PlaceCard key={place.id} place={place} />
          ))}
        </div>
      </StripItems>
    </Strip>
  );
});

const NoPlaces = observer(function NoPlaces() {
  return (
    <div className={styles.note}>
      {t('noPlaces')}
      <Pressable press="none" onClick={() => void openNamedRoute('/nearby_club_create')}>
        {t('createPlaceNow')}
        <Icon name="assets/images/arrow_right_10.svg" width={9} />
      </Pressable>
    </div>
  );
});

const FailedStrip = observer(function FailedStrip({ onRetry }: { onRetry: () => unknown }) {
  return (
    <div className={styles.note}>
      {t('loadFailed')}
      <Pressable press="none" onClick={onRetry}>
        {t('retry')}
      </Pressable>
    </div>
  );
});

const PlaceCard = ({ place: { id, name, logoUrl, locationAddress } }: { place: PlaceSummary }) => (
  <Pressable
    className={styles.place}
    onClick={() => void openNamedRoute('/nearby_club_index', { clubId: id })}
  >
    <PlaceLogo url={logoUrl} size={48} />
    <b>{name}</b>
    <small>{locationAddress}</small>
  </Pressable>
);

const Users = observer(function Users({ content }: ContentProps) {
  const { users, region } = content;
  const { items } = users;
  const openUsers = () => openNamedRoute('/nearby_nearby_users', { adminCode: region.adminCode });
  return (
    <Strip title="cityOnline" onMore={items.length > 0 ? openUsers : undefined}>
      <StripItems list={users} skeleton={usersSkeleton} placeholder={<NoUsers />}>
        <div className={styles.row} data-testid="user_list">
          {items.map((userId) => (
            <UserCell key={userId} userId={userId} />
          ))}
        </div>
      </StripItems>
    </Strip>
  );
});

const NoUsers = observer(function NoUsers() {
  return (
    <div className={styles.row}>
      <div className={styles.user}>
        <AppImage source="asset" path="assets/source/avatar_user.webp" width={90} radius={100} />
        <span>{t('cityNobodyOnline')}</span>
      </div>
    </div>
  );
});

const UserCell = observer(function UserCell({ userId }: { userId: number }) {
  const { avatar, nickname, alias, isVerified } = usePeople().get(userId);
  return (
    <Pressable className={styles.user} onClick={() => void openUserPage({ userId })}>
      <UserAvatar
        avatar={avatar}
        userId={userId}
        size={90}
        verifiedBadgeHeight={isVerified ? 22 : undefined}
      />
      <bdi>{alias || nickname}</bdi>
    </Pressable>
  );
});

const placesSkeleton = (
  <div className={styles.row} aria-busy>
    {['first', 'second', 'third'].map((place) => (
      <SkeletonBox key={place} width={108} height={118} radius={10} />
    ))}
  </div>
);

const usersSkeleton = (
  <div className={`${styles.row} ${styles.faces}`} aria-busy>
    {['first', 'second', 'third', 'fourth'].map((user) => (
      <SkeletonBox key={user} width={90} height={90} radius={100} />
    ))}
  </div>
);
