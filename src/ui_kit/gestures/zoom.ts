/** How a picture lies in its box: how much it is enlarged, and how far its middle is off the box's middle. */
export interface Zoom {
  scale: number;
  x: number;
  y: number;
}

export const WHOLE: Zoom = { scale: 1, x: 0, y: 0 };

/** At rest a picture is at most three times as wide as fits; two fingers can stretch it a little beyond. */
const LARGEST = 3;
const STRETCH = { least: 0.5, most: 3.5 };

interface Size {
  width: number;
  height: number;
}

/** How much a picture that shows whole must grow to be as wide as its box: a long screenshot is a thin strip there. */
export const wideScale = (box: Size, picture: Size): number => box.width / picture.width;

/** Enlarges by a factor around a point, given from the box's middle. */
export function zoomBy(
  { scale, x, y }: Zoom,
  factor: number,
  [pointX, pointY]: readonly [number, number],
  wide = 1,
): Zoom {
  const next = Math.min(Math.max(scale * factor, STRETCH.least), STRETCH.most * wide);
  const grown = next / scale;
  return { scale: next, x: pointX - (pointX - x) * grown, y: pointY - (pointY - y) * grown };
}

/** Where it comes to rest: within its limits, and without a gap at an edge that it could fill. */
export function settle({ scale, x, y }: Zoom, box: Size, picture: Size): Zoom {
  const rest = Math.min(Math.max(scale, 1), LARGEST * wideScale(box, picture));
  const shrunk = rest / scale;
  const most = (side: keyof Size) => Math.max(0, (rest * picture[side] - box[side]) / 2);
  return { scale: rest, x: within(x * shrunk, most('width')), y: within(y * shrunk, most('height')) };
}

/** How large a picture shows that fits into its box as a whole. */
export function fitted(box: Size, picture: Size): Size {
  const factor = Math.min(box.width / picture.width, box.height / picture.height);
  return { width: picture.width * factor, height: picture.height * factor };
}

const within = (value: number, most: number) => Math.min(Math.max(value, -most), most) || 0;
