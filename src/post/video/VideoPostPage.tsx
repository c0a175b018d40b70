import { observer } from 'mobx-react-lite';
import { type MouseEvent, type RefObject, useEffect, useRef } from 'react';
import type { PageProps } from '@/app/navigation/routeTable';
import { useClose, usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { useLikeBursts } from '@/feed/cards/useLikeBursts';
import { openPostMoreSheet } from '@/feed/more/openPostMoreSheet';
import type { Post } from '@/feed/store/Post';
import { NavBackButton } from '@/ui_kit/buttons/NavBackButton';
import { LoadingLogo } from '@/ui_kit/feedback/LoadingLogo';
import { useAutoRetry } from '@/ui_kit/feedback/useAutoRetry';
import { addTapListener } from '@/ui_kit/gestures/addTapListener';
import { AppImage } from '@/ui_kit/images/AppImage';
import { usePicture } from '@/ui_kit/images/usePicture';
import { useStatusBarTone } from '@/ui_kit/layout/statusBarTone';
import { TopBar } from '@/ui_kit/layout/TopBar';
import { w } from '@/ui_kit/layout/units';
import { SwipeBackView } from '@/ui_kit/panels/SwipeBackView';
import { FailedPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import { AccessiblePlayButton } from '@/ui_kit/video/AccessiblePlayButton';
import { FastForwardHint } from '@/ui_kit/video/FastForwardHint';
import { MuteButton } from '@/ui_kit/video/MuteButton';
import type { Playback } from '@/ui_kit/video/Playback';
import { useHoldToFastForward } from '@/ui_kit/video/useHoldToFastForward';
import { useVideo } from '@/ui_kit/video/useVideo';
import { Video } from '@/ui_kit/video/Video';
import { VideoProgress } from '@/ui_kit/video/VideoProgress';
import type { PostDetailController } from '../page/PostDetailController';
import { CommentPanel } from '../writing/CommentPanel';
import { CommentsSheet } from './CommentsSheet';
import { VideoBar } from './VideoBar';
import { VideoPostController } from './VideoPostController';
import { VideoPostFacts } from './VideoPostFacts';
import styles from './VideoPostPage.module.css';

/** A video post in full screen. */
export default observer(function VideoPostPage(props: PageProps<'/community_post_video'>) {
  const page = usePageController((services) => new VideoPostController(services, props));
  const close = useClose<{ isDelete: true }>();
  const { detail, playback } = page;
  const { post, visibility } = detail;
  // If there is no post to show, the page has a retry button.
  useAutoRetry(post !== undefined && detail.hasFailed, detail.loadDetail);
  useStatusBarTone('light');
  const openMore = async () => {
    const result = post && (await openPostMoreSheet({ post }));
    if (result?.isDelete) close(result);
  };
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
          <VideoPost page={page} post={post} onMore={openMore} />
        ) : (
          <MissingPost detail={detail} />
        )}
      </div>
    </SwipeBackView>
  );
});

const MissingPost = observer(function MissingPost({ detail }: { detail: PostDetailController }) {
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
  const stage = useRef<HTMLDivElement>(null);
  return (
    <>
      <Stage ref={stage} page={page} post={post} />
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

const BottomBar = observer(function BottomBar({ page }: { page: VideoPostController }) {
  const { panel } = page.detail;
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

interface StageProps extends VideoPostProps {
  ref: RefObject<HTMLDivElement | null>;
}

/** The video. It handles taps on the whole area above the bottom bar. */
const Stage = observer(function Stage({ ref, page, post }: StageProps) {
  const { playback, isTextExpanded } = page;
  const { coverUrl = '', coverWidth = 0, coverHeight = 0, videoUrl } = post.video ?? {};
  const cover = usePicture(coverUrl || undefined);
  const { src, hasFailed } = useVideo(videoUrl);
  const { hearts, burst } = useLikeBursts();
  const like = useRef((_event: MouseEvent) => {});
  like.current = (event) => {
    burst(event);
    if (!post.like) page.detail.togglePostLike();
  };
  useEffect(
    () =>
      addTapListener(ref.current!, {
        onTap: page.onTap,
        onDoubleTap: (event) => page.playback.isPlaying && like.current(event as unknown as MouseEvent),
      }),
    [ref, page],
  );
  useHoldToFastForward(ref, playback);
  return (
    <div ref={ref} className={styles.stage} data-card>
      <div className={styles.frame} style={{ height: w(heightOf(coverWidth, coverHeight)) }}>
        {cover.src && <img className={styles.cover} src={cover.src} alt="" draggable={false} />}
        {src && <Video src={src} playback={playback} className={styles.video} isLooping />}
        {isTextExpanded && <span className={styles.shade} />}
        <PlaybackIcon playback={playback} isBroken={hasFailed || playback.hasFailed} />
      </div>
      <AccessiblePlayButton playback={playback} />
      {hearts}
    </div>
  );
});

interface PlaybackIconProps {
  playback: Playback;
  isBroken: boolean;
}

/** Shows why the video doesn't play at the moment. */
const PlaybackIcon = observer(function PlaybackIcon({ playback, isBroken }: PlaybackIconProps) {
  if (isBroken) {
    const broken = 'assets/source/image_broken.svg';
    return <AppImage source="asset" path={broken} width={140} className={styles.centered} />;
  }
  if (playback.isLoading) return <CenteredLoadingLogo />;
  if (playback.shouldPlay) return null;
  return (
    <AppImage
      source="asset"
      path="assets/images/button_video_play_55.svg"
      width={55}
      className={`${styles.centered} ${styles.play}`}
    />
  );
});

const CenteredLoadingLogo = () => (
  <span className={styles.centered}>
    <LoadingLogo size={30} />
  </span>
);

/** The height of the video in design units. It is as wide as the screen. Extreme formats are cropped. */
function heightOf(width: number, height: number): number {
  return width > 0 ? Math.min(Math.max((height * 375) / width, 190), 738) : 738;
}
