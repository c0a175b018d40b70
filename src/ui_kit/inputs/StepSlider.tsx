import { type KeyboardEvent, type PointerEvent, useRef } from 'react';
import { useHold } from '../gestures/useHold';
import styles from './StepSlider.module.css';

interface StepSliderProps {
  /** How many stops there are, and at which the handle stands, from 0. */
  stops: number;
  value: number;
  onChange: (value: number) => void;
  /** The name for screen readers, and what it reads for the value. */
  label: string;
  valueText?: string;
}

const keys: Record<string, number> = { ArrowLeft: -1, ArrowDown: -1, ArrowRight: 1, ArrowUp: 1 };

/** A handle that snaps from stop to stop; a tap beside it brings it there. */
export function StepSlider({ stops, value, onChange, label, valueText }: StepSliderProps) {
  const slider = useRef<HTMLDivElement>(null);
  const last = stops - 1;
  const place = (stop: number) => `${(stop / last) * 100}%`;
  const choose = (stop: number) => {
    const next = Math.min(Math.max(stop, 0), last);
    if (next !== value) onChange(next);
  };
  const follow = ({ clientX }: PointerEvent) => {
    const { left, width } = slider.current!.getBoundingClientRect();
    choose(Math.round(((clientX - left) / width) * last));
  };
  const finger = useHold({ begins: follow, moves: follow });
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
      onKeyDown={({ key }: KeyboardEvent) => choose(value + (keys[key] ?? 0))}
      {...finger}
    >
      <span className={styles.track}>
        <span className={styles.passed} style={{ width: place(value) }} />
      </span>
      {Array.from({ length: stops }, (_, stop) => (
        <span key={place(stop)} className={styles.stop} style={{ left: place(stop) }} />
      ))}
      <span className={styles.handle} style={{ left: place(value) }} />
    </div>
  );
}
