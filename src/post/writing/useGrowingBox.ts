import { useLayoutEffect, useRef } from 'react';
import { pixelsPerUnit } from '@/ui_kit/layout/units';

/** A box that follows the height of its only child; its style sheet says how fast. Higher than `row`, it is marked. */
export function useGrowingBox(row: number) {
  const box = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const { style, dataset, firstElementChild } = box.current!;
    const content = firstElementChild as HTMLElement;
    const observer = new ResizeObserver(() => {
      const height = content.offsetHeight;
      style.height = `${height}px`;
      dataset.tall = String(height > (row + 1) * pixelsPerUnit(content));
    });
    observer.observe(content);
    return () => observer.disconnect();
  }, [row]);
  return box;
}
