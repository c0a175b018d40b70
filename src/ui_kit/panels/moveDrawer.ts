import { addDragListener } from '../gestures/addDragListener';
import { pixelsPerUnit } from '../layout/units';
import { DRAWER_WIDTH, type SlidingPanelState } from './SlidingPanelState';

/** The drawer runs a little ahead of the finger. */
const AHEAD = 1.107;
/** The main content reaches under the drawer's round corners. */
const PUSHED = (DRAWER_WIDTH - 20) / DRAWER_WIDTH;

/** Lets a finger move the drawer; its parts follow without React, and style sheets bring them to rest. */
export function moveDrawer(panel: HTMLElement, state: SlidingPanelState): () => void {
  const [main, drawer] = panel.children as unknown as [HTMLElement, HTMLElement];
  const scrim = main.lastElementChild as HTMLElement;
  const width = () => DRAWER_WIDTH * pixelsPerUnit(panel);
  let position = 0;

  const place = (transition: string, out: string, rest: string, shade: string) => {
    for (const part of [main, drawer, scrim]) part.style.transition = transition;
    main.style.transform = rest;
    drawer.style.transform = out;
    scrim.style.opacity = shade;
  };
  state.measure = () => -new DOMMatrixReadOnly(getComputedStyle(drawer).transform).m41 / width();
  const stopDrags = addDragListener(panel, {
    begins: ({ x, y }) => state.shown && Math.abs(x) > Math.abs(y),
    moves: ({ x }) => {
      position = Math.min(Math.max((-x * AHEAD) / width(), 0), 1);
      const [out, away] = [(1 - position) * width(), position * width()];
      place('none', `translateX(${-away}px)`, `translateX(${out * PUSHED}px)`, String(1 - position));
    },
    ends: ({ speedX }) => {
      state.letGo(position, speedX / pixelsPerUnit(panel));
      place('', '', '', '');
    },
  });
  return () => {
    stopDrags();
    state.measure = undefined;
  };
}
