import { type KeyboardEvent, type MouseEvent, type PointerEvent, useRef } from 'react';
import { useHold } from '../gestures/useHold';
import styles from './RangeSlider.module.css';

export type NumberRange = readonly [low: number, high: number];

interface RangeSliderProps {
  value: NumberRange;
  limits: NumberRange;
  onChange: (value: NumberRange) => void;
  /** Shown after the numbers. */
  unit?: string;
  /** The accessible name. */
  label: string;
}

/** In pixels. If a finger scrolls the page, the browser takes over the touch before it has moved this far sideways. */
const DRAG_THRESHOLD = 8;

const keySteps: Record<string, number> = { ArrowLeft: -1, ArrowDown: -1, ArrowRight: 1, ArrowUp: 1 };

type HandleIndex = 0 | 1;

/** A slider with two handles, for a range of whole numbers. */
export function RangeSlider({ value, limits, onChange, unit = '', label }: RangeSliderProps) {
  const [min, max] = limits;
  const track = useRef<HTMLDivElement>(null);
  const drag = useRef<{ handle: HandleIndex; startX: number; isMoving: boolean }>(undefined);
  const percentOf = (number: number) => ((number - min) / (max - min)) * 100;

  const setHandle = (handle: HandleIndex, number: number) => {
    const [low, high] = value;
    const next = handle === 0 ? Math.min(Math.max(number, min), high) : Math.max(Math.min(number, max), low);
    if (next !== value[handle]) onChange(handle === 0 ? [next, high] : [low, next]);
  };
  const numberAt = ({ clientX }: MouseEvent) => {
    const { left, width } = track.current!.getBoundingClientRect();
    return Math.round(min + ((clientX - left) / width) * (max - min));
  };
  const startDrag = (event: PointerEvent) => {
    const number = numberAt(event);
    const [toLow, toHigh] = [Math.abs(number - value[0]), Math.abs(number - value[1])];
    // If both handles have the same value, take the one that can move towards the finger.
    const handle = toLow < toHigh || (toLow === toHigh && number < value[0]) ? 0 : 1;
    drag.current = { handle, startX: event.clientX, isMoving: false };
  };
  /** Moves the handle only after a sideways movement, because the finger may be about to scroll the page. */
  const moveDrag = (event: PointerEvent) => {
    const current = drag.current!;
    const distance = event.clientX - current.startX;
    if (!current.isMoving && Math.abs(distance) > DRAG_THRESHOLD) {
      current.isMoving = true;
      if (value[0] === value[1]) current.handle = distance < 0 ? 0 : 1;
    }
    if (current.isMoving) setHandle(current.handle, numberAt(event));
  };
  /** A tap is handled on `click`, because a touch that only stops the page from scrolling doesn't click. */
  const onClick = (event: MouseEvent) => {
    if (drag.current?.isMoving === false) setHandle(drag.current.handle, numberAt(event));
  };
  const pointerHandlers = useHold({
    onStart: startDrag,
    onMove: moveDrag,
    onEnd: ({ type }) => {
      if (type === 'pointercancel') drag.current = undefined;
    },
  });
  const renderHandle = (handle: HandleIndex) => (
    <span
      className={styles.handle}
      style={{ left: `${percentOf(value[handle])}%` }}
      role="slider"
      tabIndex={0}
      aria-label={label}
      aria-valuemin={min}
      aria-valuemax={max}
      aria-valuenow={value[handle]}
      onKeyDown={({ key }: KeyboardEvent) => setHandle(handle, value[handle] + (keySteps[key] ?? 0))}
    >
      <span className={styles.number}>
        {value[handle]}
        {unit}
      </span>
    </span>
  );
  return (
    // biome-ignore lint/a11y: the handles react to keys
    <div className={styles.slider} {...pointerHandlers} onClick={onClick}>
      <div ref={track} className={styles.track}>
        <span
          className={styles.selected}
          style={{ left: `${percentOf(value[0])}%`, right: `${100 - percentOf(value[1])}%` }}
        />
        {renderHandle(0)}
        {renderHandle(1)}
      </div>
    </div>
  );
}
