/*
 * Shows the heading with the publish button above the user's own posts. The heading doesn't depend
 * on the list, so the user can publish while the posts are loading or after they have failed.
 * `Posts` observes the list separately, so a change to it doesn't draw the heading again.
 */
import { observer } from 'mobx-react-lite';
import type { RefObject } from 'react';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { t } from '@/app/texts/texts';
import { PostRows } from '@/feed/page/PostRows';
import type { UserHomeController } from '@/profile/home/UserHomeController';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { RefreshFooter } from '@/ui_kit/lists/RefreshFooter';
import { FailedPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import { PostListSkeleton } from '@/ui_kit/placeholders/PostListSkeleton';
import styles from './OwnPosts.module.css';

interface OwnPostsProps {
  home: UserHomeController;
  /**
   * The element that scrolls the whole page, not just the posts. It is null until the page has
   * been drawn.
   */
  scroller: RefObject<HTMLElement | null>;
}

/** The user's own posts by day, with a button to publish a new one. */
export const OwnPosts = observer(function OwnPosts(props: OwnPostsProps) {
  return (
    <section data-testid="me_post">
      <header className={styles.head}>
        <h2>{t('myPosts')}</h2>
        <div className={styles.today}>
          {t('today')}
          <Pressable className={styles.publish} onClick={() => void openNamedRoute('/community_publish')}>
            <Icon name="assets/images/me_post_add_13.svg" width={13} />
            {t('postToMeetFriends')}
          </Pressable>
        </div>
      </header>
      <Posts {...props} />
    </section>
  );
});

const Posts = observer(function Posts({ home, scroller }: OwnPostsProps) {
  const { postList: list } = home;
  // `loaded` is checked first, so a failure replaces the posts only if there are none to show yet.
  if (!list.loaded) {
    return list.failed ? (
      <FailedPlaceholder onRetry={list.refresh} />
    ) : (
      <PostListSkeleton kind="ownPost" count={5} />
    );
  }
  // An empty list still goes to `PostRows`, but gets no footer, because there is nothing more to
  // load.
  return (
    <>
      <PostRows list={list} scroller={scroller} cardOptions={{ isOwnList: true }} hasContentAbove />
      {!list.empty && <RefreshFooter more={list.more} isCompact onMore={() => void list.loadMore()} />}
    </>
  );
});
