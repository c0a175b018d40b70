import { useLayoutEffect, useRef } from 'react';
import { pixelsPerUnit } from '@/ui_kit/layout/units';

/**
 * Sets `data-tall` on a box while its only child is taller than one row. `rowHeight` is in units of 1/375 of
 * the screen width.
 */
export function useTallAttribute(rowHeight: number) {
  const box = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const { dataset, firstElementChild } = box.current!;
    const content = firstElementChild as HTMLElement;
    const observer = new ResizeObserver(() => {
      dataset.tall = String(content.offsetHeight > (rowHeight + 1) * pixelsPerUnit(content));
    });
    observer.observe(content);
    return () => observer.disconnect();
  }, [rowHeight]);
  return box;
}
