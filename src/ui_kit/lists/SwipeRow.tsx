import { observer } from 'mobx-react-lite';
import {
  type CSSProperties,
  type MouseEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useRef,
  useState,
} from 'react';
import { t } from '@/app/texts/texts';
import { display } from '@/device/display';
import { Pressable } from '../buttons/Pressable';
import { addDragListener } from '../gestures/addDragListener';
import { clamp } from '../gestures/clamp';
import type { Drag } from '../gestures/DragRecognizer';
import { isSecondTap } from '../gestures/doubleTaps';
import { pixelsPerUnit, w } from '../layout/units';
import styles from './SwipeRow.module.css';

// In units of 1/375 of the screen width.
/** The width of two buttons, or of one button that asks the user to confirm. */
const ACTIONS_WIDTH = 188;
const SINGLE_ACTION_WIDTH = 106;
/** In pixels per second. A faster swipe opens or closes the row, however short it is. */
const MIN_FLICK_SPEED = 300;

interface SwipeRowProps {
  children: ReactNode;
  onDelete: RowAction;
  onHide?: RowAction;
}

/**
 * Deletes or hides the row. Called when the row starts to slide out. Send the request immediately, but keep
 * the row in the list until `hasLeft` resolves at the end of the animation.
 */
type RowAction = (hasLeft: Promise<unknown>) => Promise<void>;

/** A row that reveals its actions on a swipe. Deleting needs a second tap to confirm. */
export const SwipeRow = observer(function SwipeRow({ children, onDelete, onHide }: SwipeRowProps) {
  /** While "asking", the delete button asks the user to confirm. */
  const [state, setState] = useState<'closed' | 'open' | 'asking'>('closed');
  const row = useRef<HTMLDivElement>(null);
  const isOpen = state !== 'closed';
  const openWidth = onHide || state === 'asking' ? ACTIONS_WIDTH : SINGLE_ACTION_WIDTH;
  useSwipe(row, {
    isOpen,
    openWidth,
    onEnd: (opens) => setState(opens ? 'open' : 'closed'),
  });
  useOutsideTouch(row, isOpen, () => setState('closed'));

  /**
   * The actions also open when one of them gets the focus, because users of keyboards and screen readers
   * can't swipe.
   */
  const open = () => {
    if (!isOpen) setState('open');
  };
  const openOnRightClick = (event: MouseEvent) => {
    if ((event.nativeEvent as PointerEvent).pointerType !== 'mouse') return;
    event.preventDefault();
    open();
  };
  /** While the actions are visible, a tap on the row only hides them. */
  const closeOnTap = (event: MouseEvent) => {
    if (!isOpen) return;
    event.stopPropagation();
    setState('closed');
  };
  const slideOutAnd = async (action: RowAction) => {
    const leaving = row.current!;
    // Another tap must not delete or hide the row a second time.
    leaving.inert = true;
    const exit = leaving.animate(slidOut, { duration: 400, easing: 'ease', fill: 'forwards' });
    await action(exit.finished).finally(() => {
      exit.cancel();
      leaving.inert = false;
    });
  };
  const askOrDelete = () => {
    if (state !== 'asking') setState('asking');
    // The first tap shows the question. If it was a double tap, its second tap must not confirm the deletion.
    else if (!isSecondTap()) void slideOutAnd(onDelete);
  };
  return (
    <div
      ref={row}
      className={styles.row}
      style={{ '--open-width': w(openWidth), '--actions-width': w(ACTIONS_WIDTH) } as CSSProperties}
      data-state={state}
      data-single={!onHide}
    >
      <div
        className={styles.content}
        // Hide the actions when the keyboard moves the focus back to the row's content. For taps,
        // `closeOnTap` hides them.
        onFocusCapture={({ target }) => target.matches(':focus-visible') && setState('closed')}
        onClickCapture={closeOnTap}
        onContextMenuCapture={openOnRightClick}
      >
        {children}
      </div>
      <div className={styles.actions}>
        <Pressable className={styles.delete} press="none" onFocus={open} onClick={askOrDelete}>
          <span>{t(state === 'asking' ? 'deleteQuestion' : 'deleteIt')}</span>
        </Pressable>
        {onHide && (
          <Pressable className={styles.hide} press="none" onFocus={open} onClick={() => slideOutAnd(onHide)}>
            {t('hide')}
          </Pressable>
        )}
      </div>
    </div>
  );
});

const slidOut = display.prefersLessMotion ? { opacity: 0 } : { transform: 'translateX(-100%)', opacity: 0 };

interface SwipeOptions {
  isOpen: boolean;
  /** How far the open row is moved to the left. In units of 1/375 of the screen width. */
  openWidth: number;
  onEnd: (opens: boolean) => void;
}

/** Moves a row with the finger to reveal its actions, or to hide them again. */
function useSwipe(row: RefObject<HTMLElement | null>, options: SwipeOptions) {
  const latest = useRef(options);
  latest.current = options;
  useEffect(() => {
    const element = row.current!;
    const openWidth = () => latest.current.openWidth * pixelsPerUnit(element);
    const offsetOf = ({ x }: Drag) => {
      const startOffset = latest.current.isOpen ? openWidth() : 0;
      return clamp(startOffset - x, 0, openWidth());
    };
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
  const latestOnTouch = useRef(onTouch);
  latestOnTouch.current = onTouch;
  useEffect(() => {
    if (!isEnabled) return;
    const listeners = new AbortController();
    const options = { capture: true, signal: listeners.signal };
    const onEvent = ({ target }: Event) => {
      const isInside = row.current?.contains(target as Node);
      if (!isInside) latestOnTouch.current();
    };
    document.addEventListener('pointerdown', onEvent, options);
    document.addEventListener('focusin', onEvent, options);
    return () => listeners.abort();
  }, [row, isEnabled]);
}
