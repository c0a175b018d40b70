/*
 * Assembles the full-screen page of a video post around one `VideoPostController`, which the
 * stage, sheet, overlay and bottom bar share. Until a visible post is available, a placeholder
 * takes their place. From then on, the controller's flags decide which layers are shown: opening
 * the comments removes the overlay, and opening the comment panel replaces the bottom bar.
 */
import { observer } from 'mobx-react-lite';
import { useRef } from 'react';
import type { PageProps } from '@/app/navigation/routeTable';
import { useClose, usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import type { Post } from '@/feed/store/Post';
import { NavBackButton } from '@/ui_kit/buttons/NavBackButton';
import { useAutoRetry } from '@/ui_kit/feedback/useAutoRetry';
import { useStatusBarTone } from '@/ui_kit/layout/statusBarTone';
import { TopBar } from '@/ui_kit/layout/TopBar';
import { SwipeBackView } from '@/ui_kit/panels/SwipeBackView';
import { FailedPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import { FastForwardHint } from '@/ui_kit/video/FastForwardHint';
import { MuteButton } from '@/ui_kit/video/MuteButton';
import { VideoProgress } from '@/ui_kit/video/VideoProgress';
import type { PostDetailController } from '../page/PostDetailController';
import { usePostMenu } from '../usePostMenu';
import { CommentPanel } from '../writing/CommentPanel';
import { CommentsSheet } from './CommentsSheet';
import { VideoBar } from './VideoBar';
import { VideoPostController } from './VideoPostController';
import { VideoPostFacts } from './VideoPostFacts';
import styles from './VideoPostPage.module.css';
import { CenteredLoadingLogo, VideoStage } from './VideoStage';

export default observer(function VideoPostPage(props: PageProps<'/community_post_video'>) {
  // The controller outlives single renders; the components below receive this same instance and
  // communicate through it.
  const page = usePageController((services) => new VideoPostController(services, props));
  const close = useClose();
  const { detail, playback } = page;
  const { post, visibility } = detail;
  // Without a loaded post, the page shows a retry button instead of retrying automatically.
  useAutoRetry(post !== undefined && detail.hasFailed, detail.loadDetail);
  useStatusBarTone('light');
  // Called on every render, even without a post, since hooks mustn't be called conditionally. The
  // returned function does nothing while the post is undefined.
  const openMenu = usePostMenu(post);
  // A post can be present and still not be viewable, so both conditions are needed before the
  // video and the mute button appear.
  const isVisible = post && visibility === 'ok';
  return (
    <SwipeBackView onSwiped={close}>
      <div className={styles.page} data-testid="post_video" data-commenting={page.areCommentsOpen}>
        <div className={styles.top}>
          <TopBar
            isTransparent
            start={<NavBackButton color="#ffffff" onClick={() => close()} />}
            end={isVisible && <MuteButton playback={playback} />}
          />
        </div>
        {isVisible ? (
          <VideoPost page={page} post={post} onMore={openMenu} />
        ) : (
          <MissingPost detail={detail} />
        )}
      </div>
    </SwipeBackView>
  );
});

/**
 * The order of the checks matters: a reason for hiding the post comes before a failed request, and
 * loading is what remains if neither applies.
 */
const MissingPost = observer(function MissingPost({ detail }: { detail: PostDetailController }) {
  // Any value other than `ok` doubles as the text key of the message to show.
  if (detail.visibility !== 'ok') return <p className={styles.hidden}>{t(detail.visibility)}</p>;
  if (detail.hasFailed) return <FailedPlaceholder onRetry={() => void detail.loadDetail()} />;
  return <CenteredLoadingLogo />;
});

interface VideoPostProps {
  page: VideoPostController;
  post: Post;
}

const VideoPost = observer(function VideoPost(props: VideoPostProps & { onMore: () => void }) {
  const { page, post, onMore } = props;
  const { panel } = page.detail;
  // Filled by `VideoStage` and read by `CommentsSheet` in a layout effect. React attaches refs in
  // tree order, so the stage must stay before the sheet in the markup below; otherwise
  // `stage.current` would still be null on the first mount.
  const stage = useRef<HTMLDivElement>(null);
  return (
    <>
      <VideoStage ref={stage} page={page} post={post} />
      {!page.areCommentsOpen && (
        <div className={styles.overlay}>
          {!panel.isOpen && <VideoPostFacts page={page} post={post} onMore={onMore} />}
          <VideoProgress playback={page.playback} />
        </div>
      )}
      <CommentsSheet page={page} stage={stage} />
      <BottomBar page={page} />
    </>
  );
});

/**
 * Shows one of three things, in order of priority: the open comment panel, the fast-forward hint,
 * or the normal bar.
 */
const BottomBar = observer(function BottomBar({ page }: { page: VideoPostController }) {
  const { panel } = page.detail;
  // Checked first, so that holding the video to fast-forward can't replace a panel in which the
  // user is writing.
  if (panel.isOpen) {
    return (
      <div className={styles.panel}>
        <CommentPanel panel={panel} />
      </div>
    );
  }
  if (page.playback.isFastForward) {
    return (
      <footer className={styles.hint}>
        <FastForwardHint />
      </footer>
    );
  }
  return <VideoBar page={page} />;
});
