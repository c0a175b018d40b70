/**
 * Lengths in design units of the 375 x 812 screen, for sizes that are known only in code; style sheets write
 * `calc(12 * var(--w))` themselves. `w` follows the screen's width, `h` its height, `r` the smaller of the two.
 */
export const w = (units: number) => `calc(${units} * var(--w))`;
export const h = (units: number) => `calc(${units} * var(--h))`;
export const r = (units: number) => `calc(${units} * var(--r))`;

/** How many pixels one unit of width measures where the element stands: gestures are told in pixels. */
export function pixelsPerUnit(element: Element): number {
  return Number.parseFloat(getComputedStyle(element).getPropertyValue('--w')) || 1;
}
