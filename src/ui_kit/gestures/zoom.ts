import { clamp } from './clamp';

/** The scale of an image, and the offset of its center from the center of its box, in pixels. */
export interface Zoom {
  scale: number;
  x: number;
  y: number;
}

export const UNZOOMED: Zoom = { scale: 1, x: 0, y: 0 };

/** After a gesture, an image can be at most this many times as wide as its box. */
const MAX_SCALE = 3;
/** During a pinch, the scale can go slightly beyond the final limits. */
const PINCH_LIMITS = { min: 0.5, max: 3.5 };

export interface Size {
  width: number;
  height: number;
}

/** Returns the size of an image that is scaled to fit into its box. */
export function fittedSize(box: Size, image: Size): Size {
  const factor = Math.min(box.width / image.width, box.height / image.height);
  return { width: image.width * factor, height: image.height * factor };
}

/**
 * Returns the scale at which a fitted image is as wide as its box. The scale is large for a tall image, such
 * as a long screenshot.
 */
export const fullWidthScale = (box: Size, fittedImage: Size): number => box.width / fittedImage.width;

/** Zooms by a factor around `point`, whose coordinates are relative to the center of the box. */
export function zoomBy(
  zoom: Zoom,
  factor: number,
  point: { x: number; y: number },
  scaleAtFullWidth = 1,
): Zoom {
  const scale = clamp(zoom.scale * factor, PINCH_LIMITS.min, PINCH_LIMITS.max * scaleAtFullWidth);
  const growth = scale / zoom.scale;
  return {
    scale,
    x: point.x - (point.x - zoom.x) * growth,
    y: point.y - (point.y - zoom.y) * growth,
  };
}

/** Limits the scale after a gesture, and moves the image back if it has left a gap at an edge of its box. */
export function limitZoom(zoom: Zoom, box: Size, fittedImage: Size): Zoom {
  const scale = clamp(zoom.scale, 1, MAX_SCALE * fullWidthScale(box, fittedImage));
  const growth = scale / zoom.scale;
  return {
    scale,
    x: limitOffset(zoom.x * growth, scale * fittedImage.width, box.width),
    y: limitOffset(zoom.y * growth, scale * fittedImage.height, box.height),
  };
}

function limitOffset(offset: number, imageLength: number, boxLength: number): number {
  const maxOffset = (imageLength - boxLength) / 2;
  const isCentered = maxOffset <= 0;
  return isCentered ? 0 : clamp(offset, -maxOffset, maxOffset);
}
