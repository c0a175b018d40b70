import { observer } from 'mobx-react-lite';
import { type PointerEvent, useEffect, useRef, useState } from 'react';
import { t } from '@/app/texts/texts';
import { addDragListener } from '../gestures/addDragListener';
import { useHold } from '../gestures/useHold';
import type { Playback } from './Playback';
import styles from './VideoProgress.module.css';

const STEP = 0.05;

/** How far a video has come, as a thin line; a finger on it leads elsewhere. */
export const VideoProgress = observer(function VideoProgress({ playback }: { playback: Playback }) {
  const [isHeld, setHeld] = useState(false);
  const { progress } = playback;
  const slider = useRef<HTMLDivElement>(null);
  // The page around it would take the finger, and leave.
  useEffect(() => addDragListener(slider.current!, { begins: () => true, moves() {}, ends() {} }), []);
  const follow = ({ currentTarget, clientX }: PointerEvent) => {
    const { left, width } = currentTarget.getBoundingClientRect();
    playback.drag(Math.min(Math.max((clientX - left) / width, 0), 1));
  };
  const finger = useHold({
    begins(event) {
      setHeld(true);
      follow(event);
    },
    moves: follow,
    ends() {
      setHeld(false);
      playback.drop();
    },
  });
  const step = (by: number) => {
    playback.drag(Math.min(Math.max(progress + by, 0), 1));
    playback.drop();
  };
  return (
    <div
      ref={slider}
      className={styles.slider}
      data-held={isHeld}
      role="slider"
      tabIndex={0}
      aria-label={t('video')}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={Math.round(progress * 100)}
      {...finger}
      onKeyDown={({ key }) => {
        if (key === 'ArrowRight') step(STEP);
        if (key === 'ArrowLeft') step(-STEP);
      }}
    >
      <span className={styles.line}>
        <span className={styles.done} style={{ transform: `scaleX(${progress})` }} />
      </span>
    </div>
  );
});
