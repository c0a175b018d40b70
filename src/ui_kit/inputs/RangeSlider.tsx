import { type MouseEvent, type PointerEvent, useRef } from 'react';
import { clamp } from '../gestures/clamp';
import { useHold } from '../gestures/useHold';
import { onSliderKey } from './onSliderKey';
import styles from './RangeSlider.module.css';

type NumberRange = readonly [low: number, high: number];

interface RangeSliderProps {
  value: NumberRange;
  limits: NumberRange;
  onChange: (value: NumberRange) => void;
  /** Shown after the numbers. */
  unit?: string;
  /** The accessible name. */
  label: string;
}

/** A longer movement counts as a drag instead of a tap. */
const DRAG_THRESHOLD_PX = 8;

type Handle = 'low' | 'high';

interface Press {
  handle: Handle;
  startX: number;
  isDragging: boolean;
}

/** A slider with two handles, for a range of whole numbers. */
export function RangeSlider({ value, limits, onChange, unit = '', label }: RangeSliderProps) {
  const [low, high] = value;
  const [min, max] = limits;
  const track = useRef<HTMLDivElement>(null);
  /** Stays set after the finger is lifted, because `onClick` must know whether it was a drag. */
  const press = useRef<Press>(undefined);

  const moveHandle = (handle: Handle, number: number) => {
    const nextLow = handle === 'low' ? clamp(number, min, high) : low;
    const nextHigh = handle === 'high' ? clamp(number, low, max) : high;
    if (nextLow !== low || nextHigh !== high) onChange([nextLow, nextHigh]);
  };
  const numberAt = ({ clientX }: MouseEvent) => {
    const { left, width } = track.current!.getBoundingClientRect();
    return Math.round(min + ((clientX - left) / width) * (max - min));
  };
  const nearestHandle = (number: number): Handle => {
    const toLow = Math.abs(number - low);
    const toHigh = Math.abs(number - high);
    // If both handles have the same value, take the one that can move toward the finger.
    if (toLow === toHigh) return number < low ? 'low' : 'high';
    return toLow < toHigh ? 'low' : 'high';
  };

  const pointerHandlers = useHold({
    onStart: (event) => {
      press.current = { handle: nearestHandle(numberAt(event)), startX: event.clientX, isDragging: false };
    },
    /** Only a sideways movement moves the handle, because the finger may be about to scroll the page. */
    onMove: (event: PointerEvent) => {
      const current = press.current!;
      const distance = event.clientX - current.startX;
      if (!current.isDragging && Math.abs(distance) > DRAG_THRESHOLD_PX) {
        current.isDragging = true;
        if (low === high) current.handle = distance < 0 ? 'low' : 'high';
      }
      if (current.isDragging) moveHandle(current.handle, numberAt(event));
    },
    onEnd: ({ type }) => {
      if (type === 'pointercancel') press.current = undefined;
    },
  });
  /** Taps are handled on `click`, because a touch that only stops a scrolling page causes no click. */
  const onClick = (event: MouseEvent) => {
    const isTap = press.current?.isDragging === false;
    if (isTap) moveHandle(press.current!.handle, numberAt(event));
  };

  const percentOf = (number: number) => ((number - min) / (max - min)) * 100;
  const handleProps = { limits, unit, label };
  return (
    // biome-ignore lint/a11y: the handles react to keys
    <div className={styles.slider} {...pointerHandlers} onClick={onClick}>
      <div ref={track} className={styles.track}>
        <span
          className={styles.selected}
          style={{ left: `${percentOf(low)}%`, right: `${100 - percentOf(high)}%` }}
        />
        <SliderHandle
          {...handleProps}
          number={low}
          percent={percentOf(low)}
          onMove={(number) => moveHandle('low', number)}
        />
        <SliderHandle
          {...handleProps}
          number={high}
          percent={percentOf(high)}
          onMove={(number) => moveHandle('high', number)}
        />
      </div>
    </div>
  );
}

interface SliderHandleProps extends Pick<RangeSliderProps, 'limits' | 'unit' | 'label'> {
  number: number;
  /** The position on the track. */
  percent: number;
  /** Called when the user moves the handle with the keyboard. The slider itself handles touches. */
  onMove: (number: number) => void;
}

function SliderHandle({ number, percent, limits: [min, max], unit, label, onMove }: SliderHandleProps) {
  return (
    <span
      className={styles.handle}
      style={{ left: `${percent}%` }}
      role="slider"
      tabIndex={0}
      aria-label={label}
      aria-valuemin={min}
      aria-valuemax={max}
      aria-valuenow={number}
      onKeyDown={onSliderKey((step) => onMove(number + step))}
    >
      <span className={styles.number}>
        {number}
        {unit}
      </span>
    </span>
  );
}
