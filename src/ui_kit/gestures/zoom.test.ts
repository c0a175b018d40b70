/*
 * Checks the zoom arithmetic on plain numbers: zooming keeps a point in place, and the limits
 * after a gesture depend on how the image fits its box.
 */
import { describe, expect, it } from 'vitest';
import { fittedSize, fullWidthScale, limitZoom, UNZOOMED, type Zoom, zoomBy } from './zoom';

const box = { width: 300, height: 600 };

describe('zoomBy', () => {
  it('keeps the image point between the fingers in place', () => {
    const fingers = { x: 100, y: 50 };
    const imagePointBelowFingers = ({ scale, x, y }: Zoom) => ({
      x: (fingers.x - x) / scale,
      y: (fingers.y - y) / scale,
    });
    const before = { scale: 1.5, x: 20, y: -10 };

    // The scale doubles, so the offset's distance from the fingers does too: x becomes 100 - 80 *
    // 2 = -60.
    const after = zoomBy(before, 2, fingers);

    expect(after.scale).toBe(3);
    expect(imagePointBelowFingers(after)).toEqual(imagePointBelowFingers(before));
  });
});

describe('limitZoom', () => {
  // Fits at 300 by 250. At scale 3 that is 900 by 750, so x may reach 300 and y 75; at scale 2 the
  // height is 500, less than the box.
  const fittedImage = fittedSize(box, { width: 1200, height: 1000 });

  it.each([
    [
      'resets an image that the user has made smaller than its normal size',
      { scale: 0.6, x: 30, y: 30 },
      UNZOOMED,
    ],
    ['shrinks the image to the maximum scale', { scale: 3.5, x: 0, y: 0 }, { scale: 3, x: 0, y: 0 }],
    [
      'moves an image back to the left edge of its box',
      { scale: 3, x: 400, y: -10 },
      { scale: 3, x: 300, y: -10 },
    ],
    [
      'centres an image vertically if it is lower than its box',
      { scale: 2, x: 40, y: -200 },
      { scale: 2, x: 40, y: 0 },
    ],
  ])('%s', (_, zoom, limited) => {
    expect(limitZoom(zoom, box, fittedImage)).toEqual(limited);
  });

  it('lets the user enlarge a long screenshot to three times the width of its box', () => {
    const screenshot = fittedSize(box, { width: 1000, height: 20_000 });
    // The screenshot fits at 30 by 600, so it fills the width at scale 10. The factor 100 is cut
    // to 35 here, then to 30 by `limitZoom`.
    const enlarged = zoomBy(UNZOOMED, 100, { x: 0, y: 0 }, fullWidthScale(box, screenshot));

    const { scale } = limitZoom(enlarged, box, screenshot);

    expect(scale * screenshot.width).toBeCloseTo(3 * box.width);
  });
});
