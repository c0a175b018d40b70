import { expect, it } from 'vitest';
import { settle, WHOLE, zoomBy } from './zoom';

it('keeps the point between the fingers where it is', () => {
  const zoomed = zoomBy({ scale: 1.5, x: 20, y: -10 }, 2, 100, 50);
  expect(zoomed.scale).toBe(3);
  // What lay under the point lies there still.
  const under = (zoom: typeof zoomed) => [(100 - zoom.x) / zoom.scale, (50 - zoom.y) / zoom.scale];
  expect(under(zoomed)).toEqual(under({ scale: 1.5, x: 20, y: -10 }));
});

it.each([
  ['too small', { scale: 0.6, x: 30, y: 30 }, WHOLE],
  ['too large', { scale: 3.5, x: 0, y: 0 }, { scale: 3, x: 0, y: 0 }],
  ['pulled off an edge', { scale: 2, x: 400, y: -10 }, { scale: 2, x: 150, y: -10 }],
])('comes to rest when it is %s', (_, zoom, rest) => expect(settle(zoom, 300, 600)).toEqual(rest));
