/*
 * Checks the pixel area that `CropFrame` selects initially and after moves and zooms. Offsets and
 * zoom points are in frame widths, while the expected areas are in the picture's pixels.
 */
import { expect, it } from 'vitest';
import { CropFrame } from './CropFrame';

const landscape = { width: 4000, height: 3000 };

const portrait = { width: 99, height: 301 };

// For the upright area, the height of 3000 limits the size: 3000 / (898 / 750) gives a width of
// 2506, and (4000 - 2506) / 2 gives x = 747.
it.each([
  [
    'square in the middle of a landscape',
    { picture: landscape, height: 1, area: { x: 500, y: 0, width: 3000, height: 3000 } },
  ],
  [
    'upright area in the middle of a landscape',
    { picture: landscape, height: 898 / 750, area: { x: 747, y: 0, width: 2506, height: 3000 } },
  ],
  [
    'square in the middle of a portrait',
    { picture: portrait, height: 1, area: { x: 0, y: 101, width: 99, height: 99 } },
  ],
])('CropFrame initially selects the largest %s', (_, { picture, height, area }) => {
  expect(new CropFrame(picture, height).area).toEqual(area);
});

it('CropFrame can’t be moved beyond the edges of the picture', () => {
  const frame = new CropFrame(landscape, 1);
  frame.move(9, 9);
  expect(frame.area).toEqual({ x: 0, y: 0, width: 3000, height: 3000 });
  frame.move(-9, -9);
  expect(frame.area).toEqual({ x: 1000, y: 0, width: 3000, height: 3000 });
});

it('CropFrame can’t be zoomed out beyond the edges of the picture', () => {
  const frame = new CropFrame(landscape, 1);
  frame.zoomBy(0.1);
  expect(frame.area).toEqual({ x: 500, y: 0, width: 3000, height: 3000 });
  // At the right edge the offset is -1/6. Zooming in around one corner and out around the opposite
  // one would bring it to 1/3, so it is clamped to 1/6, the left edge.
  frame.move(-9, -9);
  frame.zoomBy(2, -0.5, -0.5);
  frame.zoomBy(0.5, 0.5, 0.5);
  expect(frame.area).toEqual({ x: 0, y: 0, width: 3000, height: 3000 });
});

it('CropFrame zooms around the given point', () => {
  const frame = new CropFrame(landscape, 1);
  // The point is the frame's bottom left corner. It shows pixel 500, 3000 before and after the
  // zoom.
  frame.zoomBy(2, -0.5, 0.5);
  expect(frame.area).toEqual({ x: 500, y: 1500, width: 1500, height: 1500 });
  frame.move(0.5, 0);
  expect(frame.area.x).toBe(0);
});
