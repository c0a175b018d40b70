import { observer } from 'mobx-react-lite';
import { type MouseEvent, useEffect, useRef } from 'react';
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
import { useHoldToFastForward } from '@/ui_kit/video/useHoldToFastForward';
import { useVideo } from '@/ui_kit/video/useVideo';
import { Video } from '@/ui_kit/video/Video';
import { VideoProgress } from '@/ui_kit/video/VideoProgress';
import { CommentPanel } from '../writing/CommentPanel';
import { CommentsSheet } from './CommentsSheet';
import { VideoBar } from './VideoBar';
import { VideoPostController } from './VideoPostController';
import { VideoPostFacts } from './VideoPostFacts';
import styles from './VideoPostPage.module.css';

interface PageViewProps {
  page: VideoPostController;
}

/** A video over the whole screen, with what it is about and what is said about it. */
export default observer(function VideoPostPage(opened: PageProps<'/community_post_video'>) {
  const page = usePageController((services) => new VideoPostController(services, opened));
  const close = useClose<{ isDelete: true }>();
  const { detail, playback, showsComments } = page;
  const { post, panel, visibility } = detail;
  useAutoRetry(post !== undefined && detail.failed, detail.loadDetail);
  useStatusBarTone('light');
  const openMore = async () => {
    const result = post && (await openPostMoreSheet({ postId: post.postId, post }));
    if (result?.isDelete) close(result);
  };
  const isShown = post && visibility === 'ok';
  return (
    <SwipeBackView onSwiped={close}>
      <div className={styles.page} data-testid="post_video" data-commenting={showsComments}>
        <div className={styles.top}>
          <TopBar
            isTransparent
            start={<NavBackButton color="#ffffff" onClick={() => close()} />}
            end={isShown && <MuteButton playback={playback} />}
          />
        </div>
        {!post && detail.failed && <FailedPlaceholder onRetry={() => void detail.loadDetail()} />}
        {!post && !detail.failed && visibility === 'ok' && (
          <span className={styles.mark}>
            <LoadingLogo size={30} />
          </span>
        )}
        {visibility !== 'ok' && <p className={styles.hidden}>{t(visibility)}</p>}
        {isShown && (
          <>
            <Stage page={page} post={post} />
            {!showsComments && (
              <div className={styles.over}>
                {!panel.isOpen && <VideoPostFacts page={page} post={post} onMore={openMore} />}
                <VideoProgress playback={playback} />
              </div>
            )}
            <CommentsSheet page={page} />
            {panel.isOpen ? (
              <div className={styles.writing}>
                <CommentPanel panel={panel} />
              </div>
            ) : playback.isFastForward ? (
              <footer className={styles.foot}>
                <FastForwardHint />
              </footer>
            ) : (
              <VideoBar page={page} />
            )}
          </>
        )}
      </div>
    </SwipeBackView>
  );
});

const Stage = observer(function Stage({ page, post }: PageViewProps & { post: Post }) {
  const { playback, isTextOpen } = page;
  const { coverUrl = '', coverWidth = 0, coverHeight = 0, videoUrl } = post.video ?? {};
  const cover = usePicture(coverUrl || undefined);
  const { address, failed } = useVideo(videoUrl);
  const { hearts, burst } = useLikeBursts();
  const stage = useRef<HTMLDivElement>(null);
  const love = useRef((_event: MouseEvent) => {});
  love.current = (event) => {
    burst(event);
    if (!post.like) page.detail.togglePostLike();
  };
  useEffect(
    () =>
      addTapListener(stage.current!, {
        onTap: page.tap,
        onDoubleTap: (event) => page.playback.isPlaying && love.current(event as unknown as MouseEvent),
      }),
    [page],
  );
  useHoldToFastForward(stage, playback);
  return (
    <div ref={stage} className={styles.stage} data-card data-part="stage">
      <div className={styles.picture} style={{ height: w(heightOf(coverWidth, coverHeight)) }}>
        {cover.address && <img className={styles.cover} src={cover.address} alt="" draggable={false} />}
        {address && <Video address={address} playback={playback} className={styles.video} isLooping />}
        {isTextOpen && <span className={styles.veil} />}
        {failed || playback.hasFailed ? (
          <AppImage
            source="asset"
            path="assets/source/image_broken.svg"
            width={140}
            className={styles.mark}
          />
        ) : playback.isLoading ? (
          <span className={styles.mark}>
            <LoadingLogo size={30} />
          </span>
        ) : (
          !playback.shouldPlay && (
            <AppImage
              source="asset"
              path="assets/images/button_video_play_55.svg"
              width={55}
              className={`${styles.mark} ${styles.play}`}
            />
          )
        )}
      </div>
      <AccessiblePlayButton playback={playback} />
      {hearts}
    </div>
  );
});

/** As wide as the screen; a very flat or tall video loses its edges. */
function heightOf(width: number, height: number): number {
  return width > 0 ? Math.min(Math.max((height * 375) / width, 190), 738) : 738;
}
