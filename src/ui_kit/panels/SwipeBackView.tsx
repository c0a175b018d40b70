import { type ReactNode, useEffect, useRef } from 'react';
import type { Layer } from '@/app/navigation/Layer';
import { useLayer } from '@/app/navigation/useLayer';
import { addDragListener } from '../gestures/addDragListener';
import styles from './SwipeBackView.module.css';

/** The page closes if it is dragged by at least this share of its width, at any speed. */
const CLOSE_DISTANCE = 0.4;
const SLIDE_MS = 200;

interface SwipeBackViewProps {
  children: ReactNode;
  /** Called after the page has slid out. Must close the page. */
  onSwiped: () => void;
}

/** A page that the user can close by dragging it to the right. */
export function SwipeBackView({ children, onSwiped }: SwipeBackViewProps) {
  const view = useRef<HTMLDivElement>(null);
  const layer = useLayer();
  const latestOnSwiped = useRef(onSwiped);
  latestOnSwiped.current = onSwiped;
  useEffect(() => {
    const page = view.current!.closest<HTMLElement>('[data-route]')!;
    return addSwipeBack(page, layer, () => latestOnSwiped.current());
  }, [layer]);
  return (
    <div ref={view} className={styles.view}>
      {children}
    </div>
  );
}

function addSwipeBack(page: HTMLElement, layer: Layer, onSwiped: () => void) {
  const slideTo = (left: '' | '100%') => {
    page.style.transition = `transform ${SLIDE_MS}ms ease-out`;
    page.style.transform = left && `translateX(${left})`;
    return new Promise((resolve) => setTimeout(resolve, SLIDE_MS));
  };
  return addDragListener(page, {
    onStart: ({ x, y }) => {
      const isToTheRight = x > Math.abs(y);
      if (isToTheRight) layer.startDrag();
      return isToTheRight;
    },
    onMove: ({ x }) => {
      page.style.transition = 'none';
      page.style.transform = `translateX(${Math.max(x, 0)}px)`;
    },
    onEnd: async ({ x }) => {
      if (x / page.offsetWidth > CLOSE_DISTANCE) {
        await slideTo('100%');
        onSwiped();
      } else {
        await slideTo('');
        layer.endDrag();
      }
    },
  });
}
