/**
 * Turn lengths of the 375 x 812 design into CSS lengths. `w` scales with the screen's width, `h` with its
 * height, and `r` with the smaller of the two. Style sheets write `calc(12 * var(--w))` themselves.
 */
export const w = (units: number) => `calc(${units} * var(--w))`;
export const h = (units: number) => `calc(${units} * var(--h))`;
export const r = (units: number) => `calc(${units} * var(--r))`;

/** The size of one `w` unit in pixels, to convert the coordinates of gestures. */
export function pixelsPerUnit(element: Element): number {
  return Number.parseFloat(getComputedStyle(element).getPropertyValue('--w')) || 1;
}
