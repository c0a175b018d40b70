import { observer } from 'mobx-react-lite';
import { useRef } from 'react';
import type { PageProps } from '@/app/navigation/routeTable';
import { usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { PostRows } from '@/feed/page/PostRows';
import type { PostList } from '@/feed/store/PostList';
import { usePeople } from '@/people/People';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Page } from '@/ui_kit/layout/Page';
import { RefreshListView } from '@/ui_kit/lists/RefreshListView';
import { SwipeTabs } from '@/ui_kit/panels/SwipeTabs';
import { EmptyPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import { PostListSkeleton } from '@/ui_kit/placeholders/PostListSkeleton';
import { toggleFollow } from '../home/toggleFollow';
import { LIKES, POSTS, UserPostsController } from './UserPostsController';
import styles from './UserPostsPage.module.css';

export default observer(function UserPostsPage(props: PageProps<'/user_user_post'>) {
  const page = usePageController((services) => new UserPostsController(services, props));
  const { hasLikes, tab, posts, likes } = page;
  const tabs = (
    <div className={styles.tabs} role="tablist">
      {[POSTS, ...(hasLikes ? [LIKES] : [])].map((name) => (
        <Pressable
          key={name}
          className={styles.tab}
          press="none"
          role="tab"
          aria-selected={tab === name}
          data-single={!hasLikes}
          onClick={() => page.select(name)}
        >
          {t(name === POSTS ? 'hisPosts' : 'hisLikes')}
        </Pressable>
      ))}
    </div>
  );
  return (
    <Page title={tabs} end={<FollowButton userId={props.userId} />} scrolls={false} testId="user_post">
      <div className={styles.lists}>
        <SwipeTabs selected={tab} onSelect={page.select}>
          <Posts list={posts} empty={t('heHasNoPosts')} authorId={props.userId} />
          {hasLikes && <Posts list={likes} empty={t('heHasNoLikes')} authorId={props.userId} />}
        </SwipeTabs>
      </div>
    </Page>
  );
});

interface PostsProps {
  list: PostList;
  empty: string;
  authorId: number;
}

const Posts = observer(function Posts({ list, empty, authorId }: PostsProps) {
  const scroller = useRef<HTMLDivElement>(null);
  return (
    <RefreshListView
      ref={scroller}
      list={list}
      refreshes={false}
      skeleton={<PostListSkeleton kind="post" count={8} />}
      placeholder={<EmptyPlaceholder text={empty} />}
    >
      <PostRows list={list} scroller={scroller} withAds followedAbove={authorId} />
    </RefreshListView>
  );
});

const FollowButton = observer(function FollowButton({ userId }: { userId: number }) {
  const people = usePeople();
  const { isSelf, isFollowing } = people.of(userId);
  if (isSelf) return null;
  return (
    <Pressable className={styles.follow} data-done={isFollowing} onClick={() => toggleFollow(people, userId)}>
      {t(isFollowing ? 'following' : 'follow')}
    </Pressable>
  );
});
