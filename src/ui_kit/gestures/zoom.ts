/** The scale of an image, and the offset of its centre from the centre of its box, in pixels. */
export interface Zoom {
  scale: number;
  x: number;
  y: number;
}

export const UNZOOMED: Zoom = { scale: 1, x: 0, y: 0 };

/** The limit after a gesture, relative to an image that is as wide as its box. */
const MAX_SCALE = 3;
/** During a pinch, the scale can go slightly beyond the final limits. */
const PINCH_LIMITS = { min: 0.5, max: 3.5 };

interface Size {
  width: number;
  height: number;
}

/** The scale at which a fitted image is as wide as its box. For a long screenshot, this is a large number. */
export const fullWidthScale = (box: Size, picture: Size): number => box.width / picture.width;

/** Scales by a factor around a point, which is relative to the centre of the box. */
export function zoomBy(
  { scale, x, y }: Zoom,
  factor: number,
  [pointX, pointY]: readonly [number, number],
  fullWidth = 1,
): Zoom {
  const next = Math.min(Math.max(scale * factor, PINCH_LIMITS.min), PINCH_LIMITS.max * fullWidth);
  const grown = next / scale;
  return { scale: next, x: pointX - (pointX - x) * grown, y: pointY - (pointY - y) * grown };
}

/** Corrects the zoom after a gesture: within the limits, and without gaps at edges that the image could fill. */
export function limitZoom({ scale, x, y }: Zoom, box: Size, picture: Size): Zoom {
  const limitedScale = Math.min(Math.max(scale, 1), MAX_SCALE * fullWidthScale(box, picture));
  const shrunk = limitedScale / scale;
  const maxOffset = (side: keyof Size) => Math.max(0, (limitedScale * picture[side] - box[side]) / 2);
  return {
    scale: limitedScale,
    x: within(x * shrunk, maxOffset('width')),
    y: within(y * shrunk, maxOffset('height')),
  };
}

/** The size of an image that is scaled to fit into its box. */
export function fittedSize(box: Size, picture: Size): Size {
  const factor = Math.min(box.width / picture.width, box.height / picture.height);
  return { width: picture.width * factor, height: picture.height * factor };
}

const within = (value: number, max: number) => Math.min(Math.max(value, -max), max) || 0;
