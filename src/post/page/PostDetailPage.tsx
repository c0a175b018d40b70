/*
 * Puts together the page of a post: title bar, post, comments and bottom bar, inside a view that
 * closes with a swipe. `PostDetailPage` creates the controller and passes it to the other
 * components, which choose what to show from its `post`, `visibility` and `hasFailed`. The like
 * buttons in the post and in the bottom bar share one handler, so both start the same animation
 * and change the same post.
 */
import { observer } from 'mobx-react-lite';
import { type MouseEvent, useRef } from 'react';
import type { PageProps } from '@/app/navigation/routeTable';
import { useClose, usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { useLikeBursts } from '@/feed/cards/useLikeBursts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { useAutoRetry } from '@/ui_kit/feedback/useAutoRetry';
import { preloadIcons, preloadPictures } from '@/ui_kit/images/assets';
import { Icon } from '@/ui_kit/images/Icon';
import { Page } from '@/ui_kit/layout/Page';
import { SwipeBackView } from '@/ui_kit/panels/SwipeBackView';
import { EmptyPlaceholder, FailedPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import { CommentList, CommentScroller } from '../comments/CommentList';
import { usePostMenu } from '../usePostMenu';
import { CommentPanel } from '../writing/CommentPanel';
import { PostDetailBar } from './PostDetailBar';
import { PostDetailBody, type PostDetailBodyProps } from './PostDetailBody';
import { PostDetailController } from './PostDetailController';
import styles from './PostDetailPage.module.css';
import { PostDetailSkeleton } from './PostDetailSkeleton';

const icons = [
  'common_left',
  'button_more_44',
  'icon_share_18',
  'icon_comment_18',
  'icon_more_18',
  'icon_liked_18',
  'new_post_location_17',
  'comment_at_23',
  'comment_image_23',
];
// Runs once, when this module is first imported, and not at each render. The list above holds bare
// file names, so folder and extension are added here.
preloadIcons(...icons.map((name) => `assets/images/${name}.svg`));
preloadPictures('assets/images/animate_like.svg', 'assets/images/icon_mark_vip.svg');

export default observer(function PostDetailPage(props: PageProps<'/community_post_image'>) {
  const page = usePageController((services) => new PostDetailController(services, props));
  const { post, panel, visibility } = page;
  // Without a loaded post, the page shows a retry button instead of retrying automatically.
  useAutoRetry(post !== undefined && page.hasFailed, page.loadDetail);
  const { hearts, burst } = useLikeBursts();
  const close = useClose();
  const openMenu = usePostMenu(post);
  const onLike = (event: MouseEvent) => {
    // Checks `like` before toggling, because the old value tells the direction: a new like sends
    // up hearts, taking one back doesn't.
    if (!post?.like) burst(event);
    page.togglePostLike();
  };
  // Disappears only for 'postGone', so the menu stays available for a post that is merely hidden.
  const moreButton = (
    <Pressable label={t('more')} onClick={openMenu}>
      <Icon name="assets/images/button_more_44.svg" width={44} />
    </Pressable>
  );
  // The open panel takes the place of the bar. Either one appears only below a post that is loaded
  // and visible.
  const bottomBar = panel.isOpen ? (
    <CommentPanel panel={panel} />
  ) : (
    <PostDetailBar page={page} onLike={onLike} />
  );
  return (
    <SwipeBackView onSwiped={close}>
      <div className={styles.page} data-card data-testid="post_image">
        <Page
          title={t('details')}
          onBack={() => close()}
          end={visibility !== 'postGone' && moreButton}
          scrolls={false}
          bottom={post && visibility === 'ok' && bottomBar}
        >
          {post ? <PostWithComments page={page} post={post} onLike={onLike} /> : <MissingPost page={page} />}
        </Page>
        {hearts}
      </div>
    </SwipeBackView>
  );
});

const PostWithComments = observer(function PostWithComments(props: PostDetailBodyProps) {
  const { comments, panel, visibility } = props.page;
  // The list receives the ref and not the element, because `current` is still null during the
  // first render.
  const scroller = useRef<HTMLDivElement>(null);
  return (
    <CommentScroller ref={scroller} comments={comments}>
      <PostDetailBody {...props} />
      {visibility === 'ok' && (
        <>
          <h2 className={styles.heading}>{t('comments')}</h2>
          <CommentList scroller={scroller} comments={comments} panel={panel} />
        </>
      )}
    </CommentScroller>
  );
});

const MissingPost = observer(function MissingPost({ page }: { page: PostDetailController }) {
  // The order matters: a post that is gone gets a notice without a retry button, even if the last
  // request failed. A retry resets `hasFailed` immediately, so the skeleton comes back while the
  // request runs.
  if (page.visibility === 'postGone') return <EmptyPlaceholder text={t('postGone')} />;
  if (page.hasFailed) return <FailedPlaceholder onRetry={() => void page.loadDetail()} />;
  return <PostDetailSkeleton />;
});
