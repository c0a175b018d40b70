import { type ReactNode, useEffect, useRef } from 'react';
import type { Layer } from '@/app/navigation/Layer';
import { navigator } from '@/app/navigation/Navigator';
import { useLayer } from '@/app/navigation/useLayer';
import { addDragListener } from '../gestures/addDragListener';
import { r } from '../layout/units';
import { showBarrierDialog } from './showBarrierDialog';
import styles from './showRoundedBottomSheet.module.css';

/**
 * Opens a bottom sheet that is as tall as its content. Resolves to the result with which the content closes
 * the sheet, or to undefined if the user dismisses it.
 */
export function showRoundedBottomSheet<Result>(
  content: ReactNode,
  { radius = 20 }: { radius?: number } = {},
): Promise<Result | undefined> {
  return showBarrierDialog<Result>(<RoundedSheet radius={radius}>{content}</RoundedSheet>);
}

/** In pixels per second. A faster swipe down closes the sheet. */
const CLOSE_SPEED = 600;
/** A slower drag closes the sheet if it covers at least this share of the sheet's height. */
const CLOSE_SHARE = 0.35;

export function RoundedSheet({ children, radius }: { children: ReactNode; radius: number }) {
  const sheet = useRef<HTMLElement>(null);
  const layer = useLayer();
  useEffect(() => addPullToClose(sheet.current!, layer), [layer]);
  return (
    <section ref={sheet} className={styles.sheet} style={{ borderRadius: `${r(radius)} ${r(radius)} 0 0` }}>
      {children}
    </section>
  );
}

function addPullToClose(sheet: HTMLElement, layer: Layer) {
  const moveBack = () => {
    sheet.style.transition = '';
    sheet.style.transform = '';
  };
  return addDragListener(sheet, {
    onStart: ({ x, y }, target) => y > Math.abs(x) && !scrollsContent(target, sheet),
    onMove: ({ y }) => {
      sheet.style.transition = 'none';
      sheet.style.transform = `translateY(${Math.max(y, 0)}px)`;
    },
    onEnd: ({ y, speedY }) => {
      const isPulledDown = speedY > CLOSE_SPEED || y > sheet.offsetHeight * CLOSE_SHARE;
      // Go back only if the sheet is still on top. It may have been closed or covered during the drag.
      if (isPulledDown && navigator.top === layer) navigator.back();
      // Move the sheet back up if it is still open, for example because a back handler has kept it open.
      if (!layer.isClosed) moveBack();
    },
  });
}

/** Whether a drag down on an element scrolls the content instead of pulling the sheet down. */
function scrollsContent(touched: Element, sheet: Element): boolean {
  // Some elements, such as date pickers, always handle drags themselves.
  if (touched.closest('[data-handles-drags]')) return true;
  for (let element: Element | null = touched; element; element = element.parentElement) {
    if (element.scrollTop > 0) return true;
    if (element === sheet) break;
  }
  return false;
}
