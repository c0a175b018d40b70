import { type KeyboardEvent, type MouseEvent, type PointerEvent, useRef } from 'react';
import { useHold } from '../gestures/useHold';
import styles from './RangeSlider.module.css';

export type NumberRange = readonly [low: number, high: number];

interface RangeSliderProps {
  value: NumberRange;
  limits: NumberRange;
  onChange: (value: NumberRange) => void;
  /** Stands behind the numbers at the handles. */
  unit?: string;
  /** The name for screen readers. */
  label: string;
}

/** A finger that only scrolls strays less to the side before the browser takes it over. */
const SLOP = 8;

const keys: Record<string, number> = { ArrowLeft: -1, ArrowDown: -1, ArrowRight: 1, ArrowUp: 1 };

/** Two handles on a line: from one whole number to another. */
export function RangeSlider({ value, limits, onChange, unit = '', label }: RangeSliderProps) {
  const [least, most] = limits;
  const track = useRef<HTMLDivElement>(null);
  /** The handle that a finger took last, where that came down, and whether it has gone sideways since. */
  const held = useRef<{ end: 0 | 1; x: number; isMoving: boolean }>(undefined);
  const share = (number: number) => (number - least) / (most - least);

  const moveTo = (end: 0 | 1, number: number) => {
    const next =
      end === 0 ? Math.min(Math.max(number, least), value[1]) : Math.max(Math.min(number, most), value[0]);
    if (next !== value[end]) onChange(end === 0 ? [next, value[1]] : [value[0], next]);
  };
  const numberAt = ({ clientX }: MouseEvent) => {
    const { left, width } = track.current!.getBoundingClientRect();
    return Math.round(least + ((clientX - left) / width) * (most - least));
  };
  const take = (event: PointerEvent) => {
    const number = numberAt(event);
    const [toLow, toHigh] = [Math.abs(number - value[0]), Math.abs(number - value[1])];
    // Where both handles lie on each other, the one that can move there.
    const end = toLow < toHigh || (toLow === toHigh && number < value[0]) ? 0 : 1;
    held.current = { end, x: event.clientX, isMoving: false };
  };
  /** A finger that scrolls the page comes down here, too: the handle waits for one that goes sideways, or taps. */
  const follow = (event: PointerEvent) => {
    const taken = held.current!;
    const way = event.clientX - taken.x;
    if (!taken.isMoving && Math.abs(way) > SLOP) {
      taken.isMoving = true;
      // Whoever takes hold of both at once means the one that can go this way.
      if (value[0] === value[1]) taken.end = way < 0 ? 0 : 1;
    }
    if (taken.isMoving) moveTo(taken.end, numberAt(event));
  };
  /** A finger that only stops the page on its way comes down and leaves here as well, but clicks nothing. */
  const tap = (event: MouseEvent) => {
    if (held.current?.isMoving === false) moveTo(held.current.end, numberAt(event));
  };
  const finger = useHold({
    begins: take,
    moves: follow,
    ends: ({ type }) => {
      if (type === 'pointercancel') held.current = undefined;
    },
  });
  const handle = (end: 0 | 1) => (
    <span
      className={styles.handle}
      style={{ left: `${share(value[end]) * 100}%` }}
      role="slider"
      tabIndex={0}
      aria-label={label}
      aria-valuemin={least}
      aria-valuemax={most}
      aria-valuenow={value[end]}
      onKeyDown={({ key }: KeyboardEvent) => moveTo(end, value[end] + (keys[key] ?? 0))}
    >
      <span className={styles.number}>
        {value[end]}
        {unit}
      </span>
    </span>
  );
  return (
    // biome-ignore lint/a11y: keys move the handles
    <div className={styles.slider} {...finger} onClick={tap}>
      <div ref={track} className={styles.track}>
        <span
          className={styles.chosen}
          style={{ left: `${share(value[0]) * 100}%`, right: `${(1 - share(value[1])) * 100}%` }}
        />
        {handle(0)}
        {handle(1)}
      </div>
    </div>
  );
}
