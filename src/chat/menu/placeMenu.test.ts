import { expect, it } from 'vitest';
import { placeMenu } from './placeMenu';

const screen = { left: 0, top: 0, width: 375, height: 812 };
const menu = { width: 160, height: 58 };

it.each([
  ['below a bubble near the top', { top: 250, height: 34 }, false, { isBelow: true, top: 290 }],
  ['above that bubble if a keyboard is open', { top: 250, height: 34 }, true, { isBelow: false, top: 186 }],
  ['above a bubble near the bottom', { top: 600, height: 34 }, false, { isBelow: false, top: 536 }],
  [
    'inside a bubble that is higher than the screen',
    { top: -200, height: 1400 },
    false,
    { isBelow: true, top: 660 },
  ],
])('the menu of a message appears %s', (_, bubble, hasKeyboard, expected) => {
  const surroundings = { menu, screen, listBottom: 718, pixelsPerUnit: 1, hasKeyboard };
  const place = placeMenu({ left: 50, width: 60, ...bubble }, surroundings);
  expect(place).toMatchObject({ ...expected, left: 10, arrow: 70 });
});
