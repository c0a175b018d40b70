import { type ReactNode, useEffect, useRef } from 'react';
import type { Layer } from '@/app/navigation/Layer';
import { useLayer } from '@/app/navigation/useLayer';
import { addDragListener } from '../gestures/addDragListener';
import styles from './SwipeBackView.module.css';

/** Pulled further than this share of its width, the page leaves. How fast does not matter. */
const LEAVES = 0.4;
const SLIDE = 200;

interface SwipeBackViewProps {
  children: ReactNode;
  /** Closes the page once it has slid out. */
  onSwiped: () => void;
}

/** A full-screen page that a finger can pull away to the right. */
export function SwipeBackView({ children, onSwiped }: SwipeBackViewProps) {
  const view = useRef<HTMLDivElement>(null);
  const layer = useLayer();
  const swiped = useRef(onSwiped);
  swiped.current = onSwiped;
  useEffect(() => pullAway(view.current!.closest<HTMLElement>('[data-route]')!, layer, swiped), [layer]);
  return (
    <div ref={view} className={styles.view}>
      {children}
    </div>
  );
}

function pullAway(page: HTMLElement, layer: Layer, swiped: { current: () => void }) {
  const slideTo = (share: number) => {
    page.style.transition = `transform ${SLIDE}ms ease-out`;
    page.style.transform = share ? `translateX(${share * 100}%)` : '';
    return new Promise((resolve) => setTimeout(resolve, SLIDE));
  };
  return addDragListener(page, {
    begins: ({ x, y }) => {
      const begins = x > Math.abs(y);
      if (begins) layer.startDrag();
      return begins;
    },
    moves: ({ x }) => {
      page.style.transition = 'none';
      page.style.transform = `translateX(${Math.max(x, 0)}px)`;
    },
    ends: async ({ x }) => {
      if (x / page.offsetWidth > LEAVES) {
        await slideTo(1);
        swiped.current();
      } else {
        await slideTo(0);
        layer.endDrag();
      }
    },
  });
}
