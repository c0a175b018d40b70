/*
 * Shows the posts of one user and, in a second tab, the posts this user has liked. The page's
 * controller holds both lists and the selected tab. The labels in the title and the swipeable
 * panels read the same `tab` and report changes to the same `select`, so a tap and a swipe end in
 * the same state. Each panel draws its own list, while the follow button reads the person from the
 * shared `People` store.
 */
import { observer } from 'mobx-react-lite';
import { useRef } from 'react';
import type { PageProps } from '@/app/navigation/routeTable';
import { usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { PostRows } from '@/feed/page/PostRows';
import { usePeople } from '@/people/People';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { useAutoRetry } from '@/ui_kit/feedback/useAutoRetry';
import { Page } from '@/ui_kit/layout/Page';
import type { PagedList } from '@/ui_kit/lists/PagedList';
import { RefreshListView } from '@/ui_kit/lists/RefreshListView';
import { SwipeTabs } from '@/ui_kit/panels/SwipeTabs';
import { TabLabels } from '@/ui_kit/panels/TabLabels';
import { EmptyPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import { PostListSkeleton } from '@/ui_kit/placeholders/PostListSkeleton';
import { toggleFollow } from '../home/toggleFollow';
import { UserPostsController } from './UserPostsController';
import styles from './UserPostsPage.module.css';

export default observer(function UserPostsPage(props: PageProps<'/user_user_post'>) {
  const page = usePageController((services) => new UserPostsController(services, props));
  const { hasLikes, tab, posts, likes } = page;
  // The tab with the liked posts is hidden until they have loaded, and a hidden tab can't retry by itself.
  useAutoRetry(likes.failed && !likes.loaded, likes.refresh);
  const { isSelf } = usePeople().get(props.userId);
  // The labels and the panels must match in number and order. Without `hasLikes`, `labels.slice(0,
  // 1)` leaves one label for the one panel.
  const labels = isSelf ? [t('myPosts'), t('myLikes')] : [t('hisPosts'), t('hisLikes')];
  return (
    <Page
      title={
        <TabLabels labels={hasLikes ? labels : labels.slice(0, 1)} selected={tab} onSelect={page.select} />
      }
      end={<FollowButton userId={props.userId} />}
      scrolls={false}
      testId="user_post"
    >
      <SwipeTabs selected={tab} onSelect={page.select}>
        <Posts list={posts} empty={t('heHasNoPosts')} authorId={props.userId} />
        {hasLikes && (
          <Posts list={likes} empty={t(isSelf ? 'noLikedPosts' : 'heHasNoLikes')} authorId={props.userId} />
        )}
      </SwipeTabs>
    </Page>
  );
});

interface PostsProps {
  list: PagedList<number>;
  empty: string;
  /**
   * The owner of the page, in both tabs. Liked posts can be by other people, so this isn't always
   * the author of the posts in `list`.
   */
  authorId: number;
}

const Posts = observer(function Posts({ list, empty, authorId }: PostsProps) {
  // `RefreshListView` puts its scrolling element here and `PostRows` reads it. Each tab has its
  // own ref, so the rows of one list never follow the scrolling of the other.
  const scroller = useRef<HTMLDivElement>(null);
  return (
    <RefreshListView
      ref={scroller}
      list={list}
      canRefresh={false}
      skeleton={<PostListSkeleton kind="post" count={8} />}
      placeholder={<EmptyPlaceholder text={empty} />}
    >
      <PostRows list={list} scroller={scroller} hasAds cardOptions={{ profileUserId: authorId }} />
    </RefreshListView>
  );
});

const FollowButton = observer(function FollowButton({ userId }: { userId: number }) {
  const people = usePeople();
  const { isSelf, isFollowing } = people.get(userId);
  // This comes after `usePeople`, because React requires the same hooks to run in each render.
  if (isSelf) return null;
  return (
    <Pressable className={styles.follow} data-done={isFollowing} onClick={() => toggleFollow(people, userId)}>
      {t(isFollowing ? 'following' : 'follow')}
    </Pressable>
  );
});
