/** Returns the number in the range from `min` to `max` that is nearest to `value`. */
export const clamp = (value: number, min: number, max: number): number => Math.min(Math.max(value, min), max);
