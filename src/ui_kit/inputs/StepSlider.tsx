/*
 * Draws a slider with evenly spaced stops and turns presses, drags and keys into the index of a
 * stop. Pointer and keyboard input both end in `choose`, which reports an index only if it differs
 * from `value`. The parent holds the position, so the handle moves only when a new `value` is
 * passed.
 */
import { type PointerEvent, useRef } from 'react';
import { clamp } from '../gestures/clamp';
import { useHold } from '../gestures/useHold';
import { onSliderKey } from './onSliderKey';
import styles from './StepSlider.module.css';

interface StepSliderProps {
  /** The number of positions. */
  stops: number;
  /** The current position, from 0. */
  value: number;
  onChange: (value: number) => void;
  /** The accessible name. */
  label: string;
  /** What a screen reader says for the current position. */
  valueText?: string;
}

/** A slider whose handle snaps to a few positions. */
export function StepSlider({ stops, value, onChange, label, valueText }: StepSliderProps) {
  const slider = useRef<HTMLDivElement>(null);
  // Needs at least two stops: with one, `last` is 0 and `leftOf(0)` divides 0 by 0.
  const last = stops - 1;
  const leftOf = (stop: number) => `${(stop / last) * 100}%`;
  const choose = (stop: number) => {
    // A drag can leave the slider, and a key step can go past either end.
    const next = clamp(stop, 0, last);
    if (next !== value) onChange(next);
  };
  const moveToPointer = ({ clientX }: PointerEvent) => {
    const { left, width } = slider.current!.getBoundingClientRect();
    // With 5 stops on a width of 200 px, a pointer 130 px from the left gives 0.65 * 4 = 2.6, so
    // stop 3.
    choose(Math.round(((clientX - left) / width) * last));
  };
  const pointerHandlers = useHold({ onStart: moveToPointer, onMove: moveToPointer });
  return (
    <div
      ref={slider}
      className={styles.slider}
      role="slider"
      tabIndex={0}
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={last}
      aria-valuenow={value}
      aria-valuetext={valueText}
      onKeyDown={onSliderKey((step) => choose(value + step))}
      {...pointerHandlers}
    >
      <span className={styles.track}>
        <span className={styles.selected} style={{ width: leftOf(value) }} />
      </span>
      {Array.from({ length: stops }, (_, stop) => (
        <span key={leftOf(stop)} className={styles.stop} style={{ left: leftOf(stop) }} />
      ))}
      <span className={styles.handle} style={{ left: leftOf(value) }} />
    </div>
  );
}
