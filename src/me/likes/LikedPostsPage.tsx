import { observer } from 'mobx-react-lite';
import { useRef } from 'react';
import { FeedPost } from '@/api/client/feed';
import { choicesOf } from '@/app/choices/Choices';
import { usePageController } from '@/app/navigation/useLayer';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { coverOf } from '@/feed/cards/postCover';
import { makePostList } from '@/feed/store/makePostList';
import { postStoreOf, usePostStore } from '@/feed/store/postStoreOf';
import { Page } from '@/ui_kit/layout/Page';
import type { PagedList } from '@/ui_kit/lists/PagedList';
import { RefreshListView } from '@/ui_kit/lists/RefreshListView';
import { EmptyPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import { PostGrid, PostGridSkeleton, PostTile } from './PostGrid';

const PAGE = 21;

/** What the user likes. Whatever he no longer does leaves at once. */
class LikedPosts {
  readonly list: PagedList<number>;

  constructor(private readonly services: Services) {
    const posts = postStoreOf(services);
    const { userId } = services.currentUser;
    this.list = makePostList(posts, {
      load: (last) => FeedPost.getListByLike(PAGE, userId, last),
      keeps: (postId) => posts.entry(postId)?.post.like ?? false,
    });
  }

  /** The server must have heard of what the user liked on his way here. */
  ready(): void {
    void this.list.restore();
    void choicesOf(this.services).flush('like').then(this.list.refresh);
  }
}

export default observer(function LikedPostsPage() {
  const { list } = usePageController((services) => new LikedPosts(services));
  const scroller = useRef<HTMLDivElement>(null);
  return (
    <Page title={t('myLikes')} scrolls={false} testId="me_like">
      <RefreshListView
        ref={scroller}
        list={list}
        skeleton={<PostGridSkeleton />}
        placeholder={<EmptyPlaceholder text={t('noLikedPosts')} />}
      >
        <PostGrid postIds={list.items} scroller={scroller}>
          {(postId) => <LikedPost key={postId} postId={postId} />}
        </PostGrid>
      </RefreshListView>
    </Page>
  );
});

const LikedPost = observer(function LikedPost({ postId }: { postId: number }) {
  const post = usePostStore().entry(postId)?.post;
  return post && <PostTile {...post} picture={coverOf(post)?.url} />;
});
