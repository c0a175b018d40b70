import { expect, it } from 'vitest';
import { fitted, settle, WHOLE, wideScale, zoomBy } from './zoom';

it('keeps the point between the fingers where it is', () => {
  const zoomed = zoomBy({ scale: 1.5, x: 20, y: -10 }, 2, [100, 50]);
  expect(zoomed.scale).toBe(3);
  // What lay under the point lies there still.
  const under = (zoom: typeof zoomed) => [(100 - zoom.x) / zoom.scale, (50 - zoom.y) / zoom.scale];
  expect(under(zoomed)).toEqual(under({ scale: 1.5, x: 20, y: -10 }));
});

it.each([
  ['too small', { scale: 0.6, x: 30, y: 30 }, WHOLE],
  ['too large', { scale: 3.5, x: 0, y: 0 }, { scale: 3, x: 0, y: 0 }],
  ['pulled off an edge', { scale: 3, x: 400, y: -10 }, { scale: 3, x: 300, y: -10 }],
  ['off the middle where it has room', { scale: 2, x: 40, y: -200 }, { scale: 2, x: 40, y: 0 }],
])('comes to rest when it is %s', (_, zoom, rest) => {
  const box = { width: 300, height: 600 };
  expect(settle(zoom, box, fitted(box, { width: 1200, height: 1000 }))).toEqual(rest);
});

it('lets a long screenshot grow until it can be read', () => {
  const box = { width: 300, height: 600 };
  const strip = fitted(box, { width: 1000, height: 20_000 });
  const enlarged = zoomBy(WHOLE, 100, [0, 0], wideScale(box, strip));
  expect(settle(enlarged, box, strip).scale * strip.width).toBeCloseTo(900);
});
