import { type PointerEvent, type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import styles from './Wheel.module.css';

interface WheelProps {
  values: readonly number[];
  value: number;
  onChange: (value: number) => void;
  /** Stands small behind every number, and names the wheel. */
  unit: string;
  /** What a row says in place of its number. */
  labelOf?: (value: number) => string;
}

/** A column of numbers that turns under the finger and rests on one of them. */
export function Wheel({ values, value, onChange, unit, labelOf }: WheelProps) {
  const column = useRef<HTMLDivElement>(null);
  const chosen = values.indexOf(value);
  const [shown, setShown] = useState(chosen);
  const drag = useMouseDrag(column);
  useNotches(column);

  // The finger turns the wheel, and the wheel tells its value; only a value from elsewhere turns the wheel.
  useLayoutEffect(() => {
    const { current } = column;
    if (current && rowAt(current) !== chosen) current.scrollTop = topOf(current, chosen);
  }, [chosen]);

  const follow = () => {
    const index = rowAt(column.current!);
    setShown(index);
    const next = values[index];
    if (next !== undefined && next !== value) onChange(next);
  };

  return (
    <div
      ref={column}
      className={styles.wheel}
      data-handles-drags
      role="spinbutton"
      tabIndex={0}
      aria-label={unit}
      aria-valuenow={value}
      aria-valuetext={labelOf?.(value)}
      aria-valuemin={values[0]}
      aria-valuemax={values.at(-1)}
      onScroll={follow}
      {...drag}
    >
      {values.map((candidate, index) => (
        // biome-ignore lint/a11y: screen readers turn the wheel itself
        <p
          key={candidate}
          className={styles.row}
          data-distance={Math.min(Math.abs(index - shown), 2)}
          onClick={() => column.current?.scrollTo({ top: topOf(column.current, index), behavior: 'smooth' })}
        >
          {labelOf ? labelOf(candidate) : candidate}
          {!labelOf && <small>{unit}</small>}
        </p>
      ))}
    </div>
  );
}

const topOf = (column: Element, index: number) => index * rowHeight(column);
const rowAt = (column: Element) => Math.round(column.scrollTop / rowHeight(column));
/** Sheets have wheels of two sizes. */
const rowHeight = (column: Element) => column.firstElementChild!.getBoundingClientRect().height;

/** A mouse's wheel goes on by one row with each notch, however far it would scroll. */
function useNotches(column: RefObject<HTMLElement | null>) {
  useEffect(() => {
    const wheel = column.current!;
    let turned = 0;
    const turn = (event: WheelEvent) => {
      event.preventDefault();
      // Two fingers on a trackpad move it bit by bit.
      turned += Math.min(Math.max(event.deltaY / rowHeight(wheel), -1), 1);
      const rows = Math.trunc(turned);
      turned -= rows;
      if (rows !== 0) wheel.scrollTop = topOf(wheel, rowAt(wheel) + rows);
    };
    wheel.addEventListener('wheel', turn, { passive: false });
    return () => wheel.removeEventListener('wheel', turn);
  }, [column]);
}

/** Fingers scroll by themselves; a mouse takes hold of the wheel. */
function useMouseDrag(column: RefObject<HTMLElement | null>) {
  const last = useRef<number>(undefined);
  const begin = ({ pointerType, clientY }: PointerEvent) => {
    if (pointerType === 'mouse') last.current = clientY;
  };
  const move = ({ clientY, pointerId, buttons }: PointerEvent) => {
    const { current } = column;
    // It may have been let go beside the wheel.
    if (!current || last.current === undefined || buttons === 0 || clientY === last.current) return;
    current.setPointerCapture(pointerId);
    current.dataset.dragged = 'true';
    current.scrollTop += last.current - clientY;
    last.current = clientY;
  };
  const end = () => {
    last.current = undefined;
    delete column.current?.dataset.dragged;
  };
  return { onPointerDown: begin, onPointerMove: move, onPointerUp: end, onPointerCancel: end };
}
