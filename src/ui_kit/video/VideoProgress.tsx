import { observer } from 'mobx-react-lite';
import { type PointerEvent, useEffect, useRef, useState } from 'react';
import { t } from '@/app/texts/texts';
import { addDragListener } from '../gestures/addDragListener';
import { useHold } from '../gestures/useHold';
import type { Playback } from './Playback';
import styles from './VideoProgress.module.css';

const STEP = 0.05;

/** A thin progress bar, with which the user can seek in the video. */
export const VideoProgress = observer(function VideoProgress({ playback }: { playback: Playback }) {
  const [isDragged, setDragged] = useState(false);
  const { progress } = playback;
  const slider = useRef<HTMLDivElement>(null);
  // Otherwise the page around the slider would handle the drag and close.
  useEffect(() => addDragListener(slider.current!, { onStart: () => true, onMove() {}, onEnd() {} }), []);
  const moveToPointer = ({ currentTarget, clientX }: PointerEvent) => {
    const { left, width } = currentTarget.getBoundingClientRect();
    playback.previewSeek(Math.min(Math.max((clientX - left) / width, 0), 1));
  };
  const pointerHandlers = useHold({
    onStart(event) {
      setDragged(true);
      moveToPointer(event);
    },
    onMove: moveToPointer,
    onEnd() {
      setDragged(false);
      playback.finishSeek();
    },
  });
  const step = (by: number) => {
    playback.previewSeek(Math.min(Math.max(progress + by, 0), 1));
    playback.finishSeek();
  };
  return (
    <div
      ref={slider}
      className={styles.slider}
      data-dragged={isDragged}
      role="slider"
      tabIndex={0}
      aria-label={t('video')}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={Math.round(progress * 100)}
      {...pointerHandlers}
      onKeyDown={({ key }) => {
        if (key === 'ArrowRight') step(STEP);
        if (key === 'ArrowLeft') step(-STEP);
      }}
    >
      <span className={styles.line}>
        <span className={styles.played} style={{ transform: `scaleX(${progress})` }} />
      </span>
    </div>
  );
});
