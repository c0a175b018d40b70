import { observer } from 'mobx-react-lite';
import { type MouseEvent, type ReactNode, type RefObject, useEffect, useRef, useState } from 'react';
import { t } from '@/app/texts/texts';
import { display } from '@/device/display';
import { Pressable } from '../buttons/Pressable';
import { addDragListener } from '../gestures/addDragListener';
import type { Drag } from '../gestures/DragRecognizer';
import { isSecondTap } from '../gestures/doubleTaps';
import { pixelsPerUnit } from '../layout/units';
import styles from './SwipeRow.module.css';

interface SwipeRowProps {
  children: ReactNode;
  /**
   * Both actions start while the row is still sliding out, so that they aren't lost if the app is closed. `hasLeft`
   * resolves when the row is out of view: remove it from the list only then. If it isn't removed, it reappears.
   */
  onDelete: (hasLeft: Promise<unknown>) => Promise<void>;
  onHide?: (hasLeft: Promise<unknown>) => Promise<void>;
}

/** A row that reveals its actions on a swipe. Deleting needs a second tap to confirm. */
export const SwipeRow = observer(function SwipeRow({ children, onDelete, onHide }: SwipeRowProps) {
  const [state, setState] = useState<'closed' | 'open' | 'asking'>('closed');
  const row = useRef<HTMLDivElement>(null);
  const isOpen = state !== 'closed';
  useSwipe(row, isOpen, (opens) => setState(opens ? 'open' : 'closed'));
  useOutsideTouch(row, isOpen, () => setState('closed'));

  /** Also called when an action gets the focus, because keyboards and screen readers can't swipe. */
  const show = () => isOpen || setState('open');
  const openOnRightClick = (event: MouseEvent) => {
    if ((event.nativeEvent as PointerEvent).pointerType !== 'mouse') return;
    event.preventDefault();
    show();
  };
  const closeInstead = (tap: MouseEvent) => {
    tap.stopPropagation();
    setState('closed');
  };
  const slideOut = async (action: (hasLeft: Promise<unknown>) => Promise<void>) => {
    const leaving = row.current!.animate(slidOut, { duration: 400, easing: 'ease', fill: 'forwards' });
    await action(leaving.finished).finally(() => leaving.cancel());
  };
  const remove = () => {
    if (state !== 'asking') setState('asking');
    else if (!isSecondTap()) void slideOut(onDelete);
  };
  return (
    <div ref={row} className={styles.row} data-state={state} data-single={!onHide}>
      <div
        className={styles.content}
        // Close the actions when the keyboard focus leaves them. After a touch, the click handler below does so.
        onFocusCapture={({ target }) => target.matches(':focus-visible') && setState('closed')}
        onClickCapture={(event) => isOpen && closeInstead(event)}
        onContextMenuCapture={openOnRightClick}
      >
        {children}
      </div>
      <div className={styles.actions}>
        <Pressable className={styles.delete} press="none" onFocus={show} onClick={remove}>
          <span>{t(state === 'asking' ? 'deleteQuestion' : 'deleteIt')}</span>
        </Pressable>
        {onHide && (
          <Pressable className={styles.hide} press="none" onFocus={show} onClick={() => slideOut(onHide)}>
            {t('hide')}
          </Pressable>
        )}
      </div>
    </div>
  );
});

const slidOut = display.prefersLessMotion ? { opacity: 0 } : { transform: 'translateX(-100%)', opacity: 0 };

/** In design units. */
const ACTIONS_WIDTH = 188;
/** In design units, for a delete button without a hide button beside it. */
const SINGLE_ACTION_WIDTH = 106;
/** In pixels per second. A faster swipe opens or closes the row by its direction, a slower one by its distance. */
const MIN_FLICK_SPEED = 300;

function useSwipe(row: RefObject<HTMLElement | null>, isOpen: boolean, onEnd: (opens: boolean) => void) {
  const latest = useRef({ isOpen, onEnd });
  latest.current = { isOpen, onEnd };
  useEffect(() => {
    const element = row.current!;
    const openWidth = () =>
      (element.dataset.single === 'true' ? SINGLE_ACTION_WIDTH : ACTIONS_WIDTH) * pixelsPerUnit(element);
    const offsetOf = ({ x }: Drag) =>
      Math.min(Math.max((latest.current.isOpen ? openWidth() : 0) - x, 0), openWidth());
    return addDragListener(element, {
      onStart: ({ x, y }) => Math.abs(x) > Math.abs(y) && (latest.current.isOpen || x < 0),
      onMove: (drag) => {
        element.dataset.dragged = 'true';
        element.style.setProperty('--pushed', `${offsetOf(drag)}px`);
      },
      onEnd: (drag) => {
        delete element.dataset.dragged;
        element.style.removeProperty('--pushed');
        const isFlick = Math.abs(drag.speedX) > MIN_FLICK_SPEED;
        latest.current.onEnd(isFlick ? drag.speedX < 0 : offsetOf(drag) > openWidth() / 2);
      },
    });
  }, [row]);
}

function useOutsideTouch(row: RefObject<HTMLElement | null>, isEnabled: boolean, onTouch: () => void) {
  const latest = useRef(onTouch);
  latest.current = onTouch;
  useEffect(() => {
    if (!isEnabled) return;
    const listeners = new AbortController();
    const touch = ({ target }: Event) => row.current?.contains(target as Node) || latest.current();
    for (const event of ['pointerdown', 'focusin']) {
      document.addEventListener(event, touch, { capture: true, signal: listeners.signal });
    }
    return () => listeners.abort();
  }, [row, isEnabled]);
}
