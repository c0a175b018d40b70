import { expect, it } from 'vitest';
import { fittedSize, fullWidthScale, limitZoom, UNZOOMED, zoomBy } from './zoom';

it('keeps the image point between the fingers in place while zooming', () => {
  const zoomed = zoomBy({ scale: 1.5, x: 20, y: -10 }, 2, [100, 50]);
  expect(zoomed.scale).toBe(3);
  const imagePoint = (zoom: typeof zoomed) => [(100 - zoom.x) / zoom.scale, (50 - zoom.y) / zoom.scale];
  expect(imagePoint(zoomed)).toEqual(imagePoint({ scale: 1.5, x: 20, y: -10 }));
});

it.each([
  ['too small', { scale: 0.6, x: 30, y: 30 }, UNZOOMED],
  ['too large', { scale: 3.5, x: 0, y: 0 }, { scale: 3, x: 0, y: 0 }],
  ['dragged away from an edge', { scale: 3, x: 400, y: -10 }, { scale: 3, x: 300, y: -10 }],
  ['off centre although it fits into its box', { scale: 2, x: 40, y: -200 }, { scale: 2, x: 40, y: 0 }],
])('corrects the zoom after a gesture when the image is %s', (_, zoom, rest) => {
  const box = { width: 300, height: 600 };
  expect(limitZoom(zoom, box, fittedSize(box, { width: 1200, height: 1000 }))).toEqual(rest);
});

it('lets the user enlarge a long screenshot to three times the width of its box', () => {
  const box = { width: 300, height: 600 };
  const strip = fittedSize(box, { width: 1000, height: 20_000 });
  const enlarged = zoomBy(UNZOOMED, 100, [0, 0], fullWidthScale(box, strip));
  expect(limitZoom(enlarged, box, strip).scale * strip.width).toBeCloseTo(900);
});
