import { observer } from 'mobx-react-lite';
import { type MouseEvent, type ReactNode, type RefObject, useEffect, useRef, useState } from 'react';
import { t } from '@/app/texts/texts';
import { display } from '@/device/display';
import { Pressable } from '../buttons/Pressable';
import { isSecondHalf } from '../gestures/doubleTaps';
import { type Drag, followDrags } from '../gestures/followDrags';
import { pixelsPerUnit } from '../layout/units';
import styles from './SwipeRow.module.css';

interface SwipeRowProps {
  children: ReactNode;
  /** Each begins at once, as the app may be closed, and lets the row leave the eye first. If it stays, it shows again. */
  onDelete: (hasLeft: Promise<unknown>) => Promise<void>;
  onHide?: (hasLeft: Promise<unknown>) => Promise<void>;
}

/** A row that a finger pushes aside to get at what can be done with it. Deleting takes a second tap. */
export const SwipeRow = observer(function SwipeRow({ children, onDelete, onHide }: SwipeRowProps) {
  const [state, setState] = useState<'closed' | 'open' | 'asking'>('closed');
  const row = useRef<HTMLDivElement>(null);
  const isOpen = state !== 'closed';
  useSwipe(row, isOpen, (opens) => setState(opens ? 'open' : 'closed'));
  useTouchElsewhere(row, isOpen, () => setState('closed'));

  /** The keyboard and screen readers get to the actions without a finger. */
  const show = () => isOpen || setState('open');
  /** A mouse asks with its other button for what can be done. */
  const openMenu = (event: MouseEvent) => {
    if ((event.nativeEvent as PointerEvent).pointerType !== 'mouse') return;
    event.preventDefault();
    show();
  };
  const closeInstead = (tap: MouseEvent) => {
    tap.stopPropagation();
    setState('closed');
  };
  const leave = async (action: (hasLeft: Promise<unknown>) => Promise<void>) => {
    const leaving = row.current!.animate(away, { duration: 400, easing: 'ease', fill: 'forwards' });
    await action(leaving.finished).finally(() => leaving.cancel());
  };
  const remove = () => {
    if (state !== 'asking') setState('asking');
    else if (!isSecondHalf()) void leave(onDelete);
  };
  return (
    <div ref={row} className={styles.row} data-state={state} data-single={!onHide}>
      <div
        className={styles.content}
        // With keys he has left the actions. A finger only closes them with its tap.
        onFocusCapture={({ target }) => target.matches(':focus-visible') && setState('closed')}
        onClickCapture={(event) => isOpen && closeInstead(event)}
        onContextMenuCapture={openMenu}
      >
        {children}
      </div>
      <div className={styles.actions}>
        <Pressable className={styles.delete} press="none" onFocus={show} onClick={remove}>
          <span>{t(state === 'asking' ? 'deleteQuestion' : 'deleteIt')}</span>
        </Pressable>
        {onHide && (
          <Pressable className={styles.hide} press="none" onFocus={show} onClick={() => leave(onHide)}>
            {t('hide')}
          </Pressable>
        )}
      </div>
    </div>
  );
});

const away = display.prefersLessMotion ? { opacity: 0 } : { transform: 'translateX(-100%)', opacity: 0 };

/** In design units: deleting alone takes less, until it asks. */
const ACTIONS_WIDTH = 188;
const SINGLE_WIDTH = 106;
/** In pixels per second. Such a finger decides wherever it lets go; a slow one goes to the nearer end. */
const QUICK = 300;

function useSwipe(row: RefObject<HTMLElement | null>, isOpen: boolean, onEnd: (opens: boolean) => void) {
  const latest = useRef({ isOpen, onEnd });
  latest.current = { isOpen, onEnd };
  useEffect(() => {
    const element = row.current!;
    const widest = () =>
      (element.dataset.single === 'true' ? SINGLE_WIDTH : ACTIONS_WIDTH) * pixelsPerUnit(element);
    const placeOf = ({ x }: Drag) =>
      Math.min(Math.max((latest.current.isOpen ? widest() : 0) - x, 0), widest());
    return followDrags(element, {
      begins: ({ x, y }) => Math.abs(x) > Math.abs(y) && (latest.current.isOpen || x < 0),
      moves: (drag) => {
        element.dataset.dragged = 'true';
        element.style.setProperty('--pushed', `${placeOf(drag)}px`);
      },
      ends: (drag) => {
        delete element.dataset.dragged;
        element.style.removeProperty('--pushed');
        const isQuick = Math.abs(drag.speedX) > QUICK;
        latest.current.onEnd(isQuick ? drag.speedX < 0 : placeOf(drag) > widest() / 2);
      },
    });
  }, [row]);
}

function useTouchElsewhere(row: RefObject<HTMLElement | null>, isAwaited: boolean, onTouch: () => void) {
  const latest = useRef(onTouch);
  latest.current = onTouch;
  useEffect(() => {
    if (!isAwaited) return;
    const listening = new AbortController();
    const touch = ({ target }: Event) => row.current?.contains(target as Node) || latest.current();
    for (const event of ['pointerdown', 'focusin']) {
      document.addEventListener(event, touch, { capture: true, signal: listening.signal });
    }
    return () => listening.abort();
  }, [row, isAwaited]);
}
