/**
 * These functions convert lengths in the 375 x 812 design to CSS lengths. `w` scales with the screen's width,
 * `h` with its height, and `r` with the smaller of the two. In style sheets, write `calc(12 * var(--w))`
 * instead.
 */
export const w = (units: number) => `calc(${units} * var(--w))`;
export const h = (units: number) => `calc(${units} * var(--h))`;
export const r = (units: number) => `calc(${units} * var(--r))`;

/**
 * Returns one unit of `w` in pixels, which is 1/375 of the screen width. Use it to convert the coordinates of
 * gestures.
 */
export function pixelsPerUnit(element: Element): number {
  return Number.parseFloat(getComputedStyle(element).getPropertyValue('--w')) || 1;
}
