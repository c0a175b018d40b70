import { expect, it } from 'vitest';
import { sharedElementKeyframes } from './sharedElement';

const screen = { width: 300, height: 600 };

it('puts a picture into its place as that shows it: filled, with the edges cut off', () => {
  // As wide as the screen and 150 high, it stands in a square of 100: 100 high, 50 cut off at each side.
  const { placed, whole } = sharedElementKeyframes(
    screen,
    { width: 400, height: 200 },
    { x: 20, y: 40, width: 100, height: 100 },
    10,
  );
  const scale = 100 / 150;
  expect(placed.transform).toBe(`translate(${20 + 50 - 100}px, ${40 + 50 - 200}px) scale(${scale})`);
  expect(placed.clipPath).toBe('inset(225px 75px round 15px)');
  expect(whole.clipPath).toBe('inset(225px 0px round 0px)');
});
