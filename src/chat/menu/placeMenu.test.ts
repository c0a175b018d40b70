import { expect, it } from 'vitest';
import { placeMenu } from './placeMenu';

const room = { left: 0, top: 0, width: 375, height: 812 };
const menu = { width: 160, height: 58 };

it.each([
  ['high up', { top: 250, height: 34 }, false, { isBelow: true, top: 290 }],
  ['high up, over a keyboard', { top: 250, height: 34 }, true, { isBelow: false, top: 186 }],
  ['low', { top: 600, height: 34 }, false, { isBelow: false, top: 536 }],
  ['longer than the screen', { top: -200, height: 1400 }, false, { isBelow: true, top: 660 }],
])('a bubble %s has its menu where it can be seen', (_, bubble, hasKeyboard, expected) => {
  const place = placeMenu({ left: 50, width: 60, ...bubble }, { menu, room, end: 718, unit: 1, hasKeyboard });
  expect(place).toMatchObject({ ...expected, left: 10, arrow: 70 });
});
