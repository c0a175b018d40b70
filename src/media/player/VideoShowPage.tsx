/*
 * Shows one video on a black page with its controls. A single Playback object links the parts:
 * taps and holds on the stage act on it, while the video, mute button, progress bar and status
 * mark receive it. Failures reach the screen by two routes, from finding the source and from the
 * playback itself, and both show the same text.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useRef } from 'react';
import type { PageProps } from '@/app/navigation/routeTable';
import { usePageController } from '@/app/navigation/useLayer';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { NavBackButton } from '@/ui_kit/buttons/NavBackButton';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { LoadingLogo } from '@/ui_kit/feedback/LoadingLogo';
import { addTapListener } from '@/ui_kit/gestures/addTapListener';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import { Page } from '@/ui_kit/layout/Page';
import { AccessiblePlayButton } from '@/ui_kit/video/AccessiblePlayButton';
import { FastForwardHint } from '@/ui_kit/video/FastForwardHint';
import { MuteButton } from '@/ui_kit/video/MuteButton';
import { Playback } from '@/ui_kit/video/Playback';
import { useHoldToFastForward } from '@/ui_kit/video/useHoldToFastForward';
import { useVideo } from '@/ui_kit/video/useVideo';
import { Video } from '@/ui_kit/video/Video';
import { VideoProgress } from '@/ui_kit/video/VideoProgress';
import { saveVideo } from '../saveVideo';
import styles from './VideoShowPage.module.css';

/**
 * Plays a single video. If the file at `path` is missing on the phone, the video comes from `url`. The user can
 * save the video if its owner allows it.
 */
export default observer(function VideoShowPage(props: PageProps<'/other_common_video_show'>) {
  const { path, url, maySave } = props;
  const services = useServices();
  const playback = usePageController(() => new Playback());
  // Only a null or undefined `path` gives way to `url` here. An existing path whose file is gone
  // is covered by passing `url` along as the second source, both for playing and for saving.
  const reference = path ?? url;
  // The default applies only while the hook leaves `hasFailed` undefined. With neither path nor
  // URL it is true at once, so the page shows the failure text instead of a loading logo.
  const { src, hasFailed = !reference } = useVideo(reference, url);
  const stage = useRef<HTMLDivElement>(null);
  // The stage is rendered unconditionally, so the ref is set when the effect runs. The effect
  // hands back what `addTapListener` returns, which React calls as the cleanup.
  useEffect(
    () => addTapListener(stage.current!, { onTap: playback.toggle, onDoubleTap: playback.toggle }),
    [playback],
  );
  useHoldToFastForward(stage, playback);
  return (
    <Page
      background="black"
      statusBar="light"
      scrolls={false}
      testId="video_show"
      start={<NavBackButton color="#ffffff" />}
      end={<MuteButton playback={playback} />}
      bottom={<footer className={styles.foot}>{playback.isFastForward && <FastForwardHint />}</footer>}
    >
      <div ref={stage} className={styles.stage}>
        {src && <Video src={src} playback={playback} className={styles.video} />}
        <span className={styles.mark}>
          {hasFailed ? t('loadFailed') : <PlaybackStatus playback={playback} />}
        </span>
        <AccessiblePlayButton playback={playback} />
      </div>
      {reference && maySave && (
        <Pressable
          className={styles.save}
          label={t('save')}
          onClick={() => void saveVideo(services, reference, url)}
        >
          <Icon name="assets/svgs/download.svg" width={18} />
        </Pressable>
      )}
      <div className={styles.progress}>
        <VideoProgress playback={playback} />
      </div>
    </Page>
  );
});

/**
 * The order of the checks matters: a failure hides the loading logo, and loading hides the play
 * image, which remains for a paused video. As a separate observer, this part renders again on
 * these changes without the whole page.
 */
const PlaybackStatus = observer(function PlaybackStatus({ playback }: { playback: Playback }) {
  if (playback.hasFailed) return t('loadFailed');
  if (playback.isLoading) return <LoadingLogo size={30} />;
  if (playback.shouldPlay) return null;
  return <AppImage source="asset" path="assets/images/button_video_play_55.svg" width={55} />;
});
