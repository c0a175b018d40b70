import { useLayoutEffect, useRef } from 'react';
import { pixelsPerUnit } from '@/ui_kit/layout/units';

/** Marks a box whose only child is higher than `row`, for its style sheet. */
export function useMarkedWhenTall(row: number) {
  const box = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const { dataset, firstElementChild } = box.current!;
    const content = firstElementChild as HTMLElement;
    const observer = new ResizeObserver(() => {
      dataset.tall = String(content.offsetHeight > (row + 1) * pixelsPerUnit(content));
    });
    observer.observe(content);
    return () => observer.disconnect();
  }, [row]);
  return box;
}
