import { type PointerEvent, type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { clamp } from '../gestures/clamp';
import styles from './Wheel.module.css';

interface WheelProps<Value extends number> {
  values: readonly Value[];
  value: Value;
  onChange: (value: Value) => void;
  /** Shown after each number, and used as the accessible name. */
  unit: string;
  /** Replaces the number and the unit in a row. */
  labelOf?: (value: Value) => string;
  /** Makes the wheel shorter. */
  isCompact?: boolean;
}

/** Rows fade with their distance from the middle. All rows that are at least this far away look the same. */
const MAX_FADE_DISTANCE = 2;

/** A number picker. The user scrolls the column until the number is in the middle. */
export function Wheel<Value extends number>(props: WheelProps<Value>) {
  const { values, value, onChange, unit, labelOf, isCompact = false } = props;
  const column = useRef<HTMLDivElement>(null);
  const selectedRow = values.indexOf(value);
  const [middleRow, setMiddleRow] = useState(selectedRow);
  const dragHandlers = useMouseDrag(column);
  useMouseWheel(column);

  useLayoutEffect(() => {
    const element = column.current!;
    // Setting `scrollTop` would stop a column that the user is still scrolling.
    if (findMiddleRow(element) !== selectedRow) element.scrollTop = scrollTopOf(element, selectedRow);
  }, [selectedRow]);

  const onScroll = () => {
    const row = findMiddleRow(column.current!);
    setMiddleRow(row);
    const next = values[row];
    if (next !== undefined && next !== value) onChange(next);
  };
  const scrollToRow = (row: number) =>
    column.current!.scrollTo({ top: scrollTopOf(column.current!, row), behavior: 'smooth' });

  return (
    <div
      ref={column}
      className={styles.wheel}
      data-compact={isCompact}
      data-handles-drags
      role="spinbutton"
      tabIndex={0}
      aria-label={unit}
      aria-valuenow={value}
      aria-valuetext={labelOf?.(value)}
      aria-valuemin={values[0]}
      aria-valuemax={values.at(-1)}
      onScroll={onScroll}
      {...dragHandlers}
    >
      {values.map((number, row) => (
        // biome-ignore lint/a11y: screen readers use the wheel as a whole
        <p
          key={number}
          className={styles.row}
          data-distance={Math.min(Math.abs(row - middleRow), MAX_FADE_DISTANCE)}
          onClick={() => scrollToRow(row)}
        >
          {labelOf ? labelOf(number) : number}
          {!labelOf && <small>{unit}</small>}
        </p>
      ))}
    </div>
  );
}

const scrollTopOf = (column: Element, row: number) => row * rowHeight(column);
const findMiddleRow = (column: Element) => Math.round(column.scrollTop / rowHeight(column));
const rowHeight = (column: Element) => column.firstElementChild!.getBoundingClientRect().height;

/** Each step of a mouse wheel scrolls a short column by one row, and a long column by several rows. */
function useMouseWheel(column: RefObject<HTMLElement | null>) {
  useEffect(() => {
    const element = column.current!;
    let pendingRows = 0;
    const onWheel = (event: WheelEvent) => {
      event.preventDefault();
      const rowsPerStep = Math.ceil(element.childElementCount / 40);
      // Trackpads send many small steps, which add up to a row.
      pendingRows += rowsPerStep * clamp(event.deltaY / rowHeight(element), -1, 1);
      const rows = Math.trunc(pendingRows);
      pendingRows -= rows;
      if (rows !== 0) element.scrollTop = scrollTopOf(element, findMiddleRow(element) + rows);
    };
    element.addEventListener('wheel', onWheel, { passive: false });
    return () => element.removeEventListener('wheel', onWheel);
  }, [column]);
}

/** Lets the user scroll the column by dragging it with the mouse. Browsers support this only for touch. */
function useMouseDrag(column: RefObject<HTMLElement | null>) {
  /** Undefined unless the mouse button is pressed. */
  const lastY = useRef<number>(undefined);
  const onPointerDown = ({ pointerType, clientY }: PointerEvent) => {
    if (pointerType === 'mouse') lastY.current = clientY;
  };
  const onPointerMove = ({ clientY, pointerId, buttons }: PointerEvent) => {
    const element = column.current!;
    // Browsers send no `pointerup` if the button is released over a menu or another window.
    const isReleased = buttons === 0;
    if (lastY.current === undefined || isReleased || clientY === lastY.current) return;
    element.setPointerCapture(pointerId);
    element.dataset.dragged = 'true';
    element.scrollTop += lastY.current - clientY;
    lastY.current = clientY;
  };
  const end = () => {
    lastY.current = undefined;
    delete column.current?.dataset.dragged;
  };
  return { onPointerDown, onPointerMove, onPointerUp: end, onPointerCancel: end };
}
