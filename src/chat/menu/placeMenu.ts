type Box = Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>;

interface Surroundings {
  menu: { width: number; height: number };
  screen: Box;
  /** Where the messages end and the input bar begins. */
  listBottom: number;
  pixelsPerUnit: number;
  hasKeyboard: boolean;
}

// These sizes are in units of 1/375 of the screen width.

/** The menu appears above a bubble that is at least this far from the top of the screen. */
const MIN_SPACE_ABOVE = { withoutKeyboard: 300, withKeyboard: 220 };
const SCREEN_MARGIN = 10;
const ARROW_HEIGHT = 6;

/** Places the menu above or below a bubble, without covering the input bar. Returns positions in pixels. */
export function placeMenu(
  bubble: Box,
  { menu, screen, listBottom, pixelsPerUnit, hasKeyboard }: Surroundings,
) {
  const minSpaceAbove = hasKeyboard ? MIN_SPACE_ABOVE.withKeyboard : MIN_SPACE_ABOVE.withoutKeyboard;
  const margin = SCREEN_MARGIN * pixelsPerUnit;
  const arrowHeight = ARROW_HEIGHT * pixelsPerUnit;
  const bubbleTop = bubble.top - screen.top;
  const bubbleMiddle = bubble.left + bubble.width / 2 - screen.left;

  const isBelow = bubbleTop < minSpaceAbove * pixelsPerUnit;
  const top = isBelow ? bubbleTop + bubble.height + arrowHeight : bubbleTop - menu.height - arrowHeight;
  const maxTop = listBottom - screen.top - menu.height;
  const maxLeft = screen.width - menu.width - margin;
  const left = Math.max(margin, Math.min(bubbleMiddle - menu.width / 2, maxLeft));
  return { isBelow, left, top: Math.min(top, maxTop), arrow: bubbleMiddle - left };
}
