/*
 * Lays out the controls around the viewer's current video. As an observer, it renders again when a
 * slide hands its playback to the viewer or when fast-forwarding starts or ends.
 */
import { observer } from 'mobx-react-lite';
import { NavBackButton } from '../buttons/NavBackButton';
import { TopBar } from '../layout/TopBar';
import { FastForwardHint } from '../video/FastForwardHint';
import { MuteButton } from '../video/MuteButton';
import { VideoProgress } from '../video/VideoProgress';
import styles from './VideoBars.module.css';
import type { Viewer } from './Viewer';

/** The plain controls for a video in the viewer: the back arrow, the mute button and the progress bar. */
export const VideoBars = observer(function VideoBars({ viewer }: { viewer: Viewer }) {
  // `close` can be detached from `viewer` because the store binds its methods. Until a playback is
  // set, only the back button appears.
  const { playback, close } = viewer;
  return (
    <>
      <div className={styles.top}>
        <TopBar
          isTransparent
          start={<NavBackButton color="#ffffff" onClick={close} />}
          end={playback && <MuteButton playback={playback} />}
        />
      </div>
      {playback && (
        <div className={styles.bottom}>
          {playback.isFastForward && <FastForwardHint />}
          <VideoProgress playback={playback} />
        </div>
      )}
    </>
  );
});
