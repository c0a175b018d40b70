/*
 * Checks on which side of a bubble the menu appears and where, with one pixel per unit so that the
 * sizes in placeMenu can be read as pixels.
 */
import { expect, it } from 'vitest';
import { placeMenu } from './placeMenu';

const screen = { left: 0, top: 0, width: 375, height: 812 };
const menu = { width: 160, height: 58 };

it.each([
  [
    'below a bubble near the top',
    { bubble: { top: 250, height: 34 }, hasKeyboard: false, expected: { isBelow: true, top: 290 } },
  ],
  [
    'above a bubble near the top if a keyboard is open',
    { bubble: { top: 250, height: 34 }, hasKeyboard: true, expected: { isBelow: false, top: 186 } },
  ],
  [
    'above a bubble near the bottom',
    { bubble: { top: 600, height: 34 }, hasKeyboard: false, expected: { isBelow: false, top: 536 } },
  ],
  [
    'inside a bubble that is higher than the screen',
    { bubble: { top: -200, height: 1400 }, hasKeyboard: false, expected: { isBelow: true, top: 660 } },
  ],
])('the menu of a message appears %s', (_, { bubble, hasKeyboard, expected }) => {
  // In the last case, -200 + 1400 + 6 = 1206 would be far below the list, so the top is limited to
  // 718 - 58 = 660.
  const surroundings = { menu, screen, listBottom: 718, pixelsPerUnit: 1, hasKeyboard };
  const place = placeMenu({ left: 50, width: 60, ...bubble }, surroundings);
  // The middle of the bubble is at 50 + 30 = 80. A centered menu would start at 0, so the margin
  // moves it to 10, and the arrow is at 80 - 10 = 70.
  expect(place).toMatchObject({ ...expected, left: 10, arrow: 70 });
});
