import { type ReactNode, useEffect, useRef } from 'react';
import type { Layer } from '@/app/navigation/Layer';
import { navigator } from '@/app/navigation/Navigator';
import { useLayer } from '@/app/navigation/useLayer';
import { addDragListener } from '../gestures/addDragListener';
import { r } from '../layout/units';
import { showBarrierDialog } from './showBarrierDialog';
import styles from './showRoundedBottomSheet.module.css';

/** The app's bottom sheet: as wide as the screen, as tall as its content, its upper corners round. */
export function showRoundedBottomSheet<Result>(
  content: ReactNode,
  { radius = 20 }: { radius?: number } = {},
): Promise<Result | undefined> {
  return showBarrierDialog<Result>(<RoundedSheet radius={radius}>{content}</RoundedSheet>);
}

/** Thrown down faster than this (in pixels per second), or pulled down by this share of it, a sheet closes. */
const FLING_VELOCITY = 600;
const PULLED = 0.35;

export function RoundedSheet({ children, radius }: { children: ReactNode; radius: number }) {
  const sheet = useRef<HTMLElement>(null);
  const layer = useLayer();
  useEffect(() => pullDown(sheet.current!, layer), [layer]);
  return (
    <section ref={sheet} className={styles.sheet} style={{ borderRadius: `${r(radius)} ${r(radius)} 0 0` }}>
      {children}
    </section>
  );
}

function pullDown(sheet: HTMLElement, layer: Layer) {
  const rest = () => {
    sheet.style.transition = '';
    sheet.style.transform = '';
  };
  return addDragListener(sheet, {
    begins: ({ x, y }, target) => y > Math.abs(x) && !keepsDrag(target, sheet),
    moves: ({ y }) => {
      sheet.style.transition = 'none';
      sheet.style.transform = `translateY(${Math.max(y, 0)}px)`;
    },
    ends: ({ y, speedY }) => {
      const closes = speedY > FLING_VELOCITY || y > sheet.offsetHeight * PULLED;
      // Under the finger the back button may have closed it, or something come over it.
      if (closes && navigator.top === layer) navigator.back();
      // Its content may have kept it open, as it does for the back button.
      if (!layer.isClosed) rest();
    },
  });
}

/**
 * Content that has been scrolled goes back to its top before the sheet follows the finger. A wheel keeps it there, too:
 * whoever turns to the first row turns a little further.
 */
function keepsDrag(from: Element, sheet: Element) {
  if (from.closest('[data-keeps-drags]')) return true;
  for (let part = from; part !== sheet && part.parentElement; part = part.parentElement)
    if (part.scrollTop > 0) return true;
  return sheet.scrollTop > 0;
}
