/*
 * Turns pointer and key input into seeks on a `Playback`. A drag calls `previewSeek` for each
 * move, which shifts the bar but not the video, and `finishSeek` on release makes the video jump.
 * Keys do both at once. The bar is drawn from `playback.progress`, so it has no position of its
 * own.
 */
import { observer } from 'mobx-react-lite';
import { type PointerEvent, useEffect, useRef, useState } from 'react';
import { t } from '@/app/texts/texts';
import { addDragListener } from '../gestures/addDragListener';
import { clamp } from '../gestures/clamp';
import { useHold } from '../gestures/useHold';
import { onSliderKey } from '../inputs/onSliderKey';
import type { Playback } from './Playback';
import styles from './VideoProgress.module.css';

/** How far an arrow key seeks, as a share of the video. */
const KEY_STEP = 0.05;

/** A thin progress bar. The user can drag it to seek in the video. */
export const VideoProgress = observer(function VideoProgress({ playback }: { playback: Playback }) {
  const [isDragged, setDragged] = useState(false);
  const { progress } = playback;
  const slider = useRef<HTMLDivElement>(null);
  useEffect(() => claimDrags(slider.current!), []);
  const moveToPointer = ({ currentTarget, clientX }: PointerEvent) => {
    const { left, width } = currentTarget.getBoundingClientRect();
    // The pointer can leave the bar during a drag, hence the limits. With `left` 20 and `width`
    // 200, a pointer at 70 gives 0.25, and one at 300 gives 1.
    playback.previewSeek(clamp((clientX - left) / width, 0, 1));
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
  const seekBy = (share: number) => {
    // Must come before `finishSeek`, which reads the progress set here. From 0.98, a step of 0.05
    // ends at 1.
    playback.previewSeek(clamp(progress + share, 0, 1));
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
      onKeyDown={onSliderKey((step) => seekBy(step * KEY_STEP))}
    >
      <span className={styles.line}>
        <span className={styles.played} style={{ transform: `scaleX(${progress})` }} />
      </span>
    </div>
  );
});

/** Handles all drags on the slider, so that they don't close the page. */
const claimDrags = (slider: HTMLElement) =>
  addDragListener(slider, { onStart: () => true, onMove() {}, onEnd() {} });
