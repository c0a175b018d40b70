type Box = Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>;

interface Surroundings {
  menu: { width: number; height: number };
  /** The screen. */
  room: Box;
  /** Where the messages end and the input bar begins. */
  end: number;
  /** Pixels in a design unit. */
  unit: number;
  hasKeyboard: boolean;
}

/** With so much of the screen above the bubble, in design units, the menu lies there. */
const ENOUGH = { free: 300, withKeyboard: 220 };
const MARGIN = 10;
const ARROW = 6;

/** Above the bubble or, near the top, below it; never beyond the messages. In pixels, from the room's corner. */
export function placeMenu(bubble: Box, { menu, room, end, unit, hasKeyboard }: Surroundings) {
  const top = bubble.top - room.top;
  const isBelow = top < (hasKeyboard ? ENOUGH.withKeyboard : ENOUGH.free) * unit;
  const middle = bubble.left + bubble.width / 2 - room.left;
  const [first, last] = [MARGIN * unit, room.width - menu.width - MARGIN * unit];
  const left = Math.max(first, Math.min(middle - menu.width / 2, last));
  const edge = isBelow ? top + bubble.height + ARROW * unit : top - menu.height - ARROW * unit;
  return { isBelow, left, top: Math.min(edge, end - room.top - menu.height), arrow: middle - left };
}
