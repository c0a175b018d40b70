/** Milliseconds since 1970. Handed in, so that tests can move time. */
export type Clock = () => number;

export const second = 1000;
export const minute = 60 * second;
export const hour = 60 * minute;
export const day = 24 * hour;
