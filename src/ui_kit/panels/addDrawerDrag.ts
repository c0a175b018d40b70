import { addDragListener } from '../gestures/addDragListener';
import { clamp } from '../gestures/clamp';
import { pixelsPerUnit } from '../layout/units';
import { CONTENT_SHIFT, DRAWER_WIDTH, type SlidingPanelState } from './SlidingPanelState';

/** The drawer moves a little faster than the finger. */
const SPEED_FACTOR = 1.107;

interface PanelElements {
  /** Contains the other elements. */
  panel: HTMLElement;
  main: HTMLElement;
  /** Dims the main content while the drawer is open. */
  scrim: HTMLElement;
  drawer: HTMLElement;
}

/** Lets the user close the open drawer by dragging it to the left. Returns a disposer. */
export function addDrawerDrag(elements: PanelElements, state: SlidingPanelState): () => void {
  const { panel, main, scrim, drawer } = elements;
  const drawerWidth = () => DRAWER_WIDTH * pixelsPerUnit(panel);
  /** 0 is open, 1 is closed. */
  let position = 0;

  const showPosition = () => {
    for (const element of [main, drawer, scrim]) element.style.transition = 'none';
    drawer.style.transform = `translateX(${-position * drawerWidth()}px)`;
    main.style.transform = `translateX(${(1 - position) * CONTENT_SHIFT * pixelsPerUnit(panel)}px)`;
    scrim.style.opacity = String(1 - position);
  };
  /** Removes the inline styles, so that the style sheet animates the elements to their final positions. */
  const clearStyles = () => {
    for (const { style } of [main, drawer, scrim]) {
      style.transition = '';
      style.transform = '';
      style.opacity = '';
    }
  };

  const measurePosition = () =>
    -new DOMMatrixReadOnly(getComputedStyle(drawer).transform).m41 / drawerWidth();
  const disconnect = state.connect(measurePosition);
  const removeDragListener = addDragListener(panel, {
    onStart: ({ x, y }) => state.isOpen && Math.abs(x) > Math.abs(y),
    onMove: ({ x }) => {
      position = clamp((-x * SPEED_FACTOR) / drawerWidth(), 0, 1);
      showPosition();
    },
    onEnd: ({ speedX }) => {
      state.endDrag(position, speedX / pixelsPerUnit(panel));
      clearStyles();
    },
  });
  return () => {
    removeDragListener();
    disconnect();
  };
}
