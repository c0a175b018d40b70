/*
 * Shows the user's liked posts as a grid of tiles, with a skeleton and a placeholder for an empty
 * list. The controller supplies post ids, and each tile looks up its post in the post store. An
 * unliked or deleted post therefore drops out of `list.items`, while a changed like count only
 * updates its tile.
 */
import { observer } from 'mobx-react-lite';
import { useRef } from 'react';
import { usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { coverOf } from '@/feed/cards/postCover';
import { usePostStore } from '@/feed/store/postStoreOf';
import { Page } from '@/ui_kit/layout/Page';
import { RefreshListView } from '@/ui_kit/lists/RefreshListView';
import { EmptyPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import { LikedPostsController } from './LikedPostsController';
import { PostGrid, PostGridSkeleton, PostTile } from './PostGrid';

export default observer(function LikedPostsPage() {
  const { list } = usePageController((services) => new LikedPostsController(services));
  // Shared by the refresh view, which scrolls, and the grid, which needs the element to decide
  // what to render.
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
  const posts = usePostStore();
  const post = posts.post(postId);
  // Renders nothing if the store doesn't have the post. `picture` comes after the spread so that
  // the computed cover wins, and `coverOf` is told whether the post is the user's own.
  return post && <PostTile {...post} picture={coverOf(post, posts.people.get(post.authorId).isSelf)?.url} />;
});
